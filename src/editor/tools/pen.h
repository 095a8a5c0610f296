// The pen: corners by clicks, curves by drags. It closes a path at its first point and continues open ones.
#pragma once

#include "editor/tools/tool.h"

std::unique_ptr<CanvasTool> make_pen();

// What the context bar offers for the pen and the tools for single points.
void add_pen_options(Editor& editor, ContextBar& bar);
void add_finish_button(ContextBar& bar);
