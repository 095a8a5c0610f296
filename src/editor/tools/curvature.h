// The curve pen: a smooth curve flows through the points that are clicked.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_curve_pen();
