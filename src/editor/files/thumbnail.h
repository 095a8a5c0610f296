// Small pictures of drawings.
#pragma once

#include <string>

#include "document/node.h"

// The first artboard on white as a PNG, at most 256 pixels long. Empty where there is none. A task for the background.
std::string render_thumbnail(const Document& drawing);
