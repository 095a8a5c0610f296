// The tools that add, remove and convert single points of paths.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_point_tool(Tool tool);
