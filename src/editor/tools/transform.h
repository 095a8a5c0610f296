// The tools that turn, mirror, scale and slant the selection, and the same by the box around it.
#pragma once

#include <optional>

#include "editor/tool.h"

// By the box of the Select tool. None when the pointer is elsewhere.
Drag resize_drag(Editor& editor, const Pointer& press);
Drag turn_corner(Editor& editor, const Pointer& press);
bool is_near_corner(const Editor& editor, const Pointer& p);  // just outside, where dragging turns

std::optional<Point> chosen_pivot(const Editor& editor);  // by a click
// The point that stays in its place: the chosen one, or the middle of the selection.
std::optional<Point> pivot_of(const Editor& editor);

// The check box for whether lines and effects are resized too, in an element that explains it.
gui::El stroke_scaling(gui::ElementId id, gui::ElementId box, bool on, gui::Fn<void(bool, gui::Window&)> on_change);
