// Paths as SVG writes them, with relative commands and arcs.
#pragma once

#include <string_view>

#include "geometry/path.h"

// Up to the first mistake, as browsers draw them.
Path svg_path(std::string_view data);
