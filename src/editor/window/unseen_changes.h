// What changes only how things look, for whoever doesn't see it.
#pragma once

#include <string_view>

#include "gui/gui.h"

struct Editor;

// Readers say the words of the canvas when these change while it has the keys. Whoever changes only colors or lines,
// perhaps with letters meant for a text, or presses a button that changes the drawing, hears the names of the steps
// from this notice.
gui::El unseen_changes(const Editor& editor, const gui::Window& window, std::string_view words);
