// The tool that selects what a loop is drawn around: objects, and their points in it.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_lasso();
