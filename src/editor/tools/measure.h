// The tool that shows the distance and the angle between two points.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_measure();
