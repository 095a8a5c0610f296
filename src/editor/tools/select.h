// The tools that select and move objects, and what they share with other tools.
#pragma once

#include "editor/tool.h"

enum class Handle : std::uint8_t;

// Selects what lies under the pointer, enters groups, starts to move objects or to drag a box around them.
Drag pick(Editor& editor, const Pointer& press);
// For tools that change the selection: while there is none, they mean what lies under the pointer.
void select_below(Editor& editor, const Pointer& press);

// Words can be edited without a pointer, too.
void open_selected_text(Editor& editor);

// Moves the selected objects, or copies of them when Alt is held at the press.
Drag move_drag(Editor& editor, const Pointer& press);
// A box that selects the points in it.
Drag point_marquee(Editor& editor, const Pointer& press);

gui::Cursor resize_cursor(Handle handle);  // over a handle of a box
