// The tool that selects and drags the points, handles and segments of paths.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_direct();
