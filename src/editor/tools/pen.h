// The pen: corners by clicks, curves by drags. It closes a path at its first point and continues open ones.
#pragma once

#include <optional>

#include "editor/tool.h"

// Where a press sets a point: near others it snaps; Shift keeps to steps of 45° from the last one.
Point next_point(const Editor& editor, const Pointer& p, std::optional<Point> last);

// Takes up the selected line at its end.
void continue_line(Editor& editor);

// What the context bar offers for the pen and the tools for single points.
void add_pen_options(ContextBar& bar);
void add_finish_button(ContextBar& bar);
