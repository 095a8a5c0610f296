// The tool that moves the view.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_hand();
