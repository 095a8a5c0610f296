// The tool that zooms: in by a click, out with Alt, and into a box that is dragged.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_zoom();
