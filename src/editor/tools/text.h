// The text tool: text at a point, in a box, in a shape or along a path; and the words of texts that are there.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_text_tool();
