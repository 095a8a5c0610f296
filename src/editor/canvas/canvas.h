// The drawing on the screen.
#pragma once

#include "gui/element/element.h"

struct Editor;

// Fills the room that its parent has. Right-clicks are left to whoever shows it.
gui::El canvas_element(Editor& editor, gui::Window& window);
