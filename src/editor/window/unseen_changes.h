// What changes only how things look, for whoever doesn't see it.
#pragma once

#include <string_view>

#include "gui/gui.h"

struct Editor;

// Readers say the words of the canvas whenever they differ. Colors and lines aren't among them: who changes these by a
// key, perhaps with letters meant for a text, hears the names of the steps from this notice.
gui::El unseen_changes(const Editor& editor, const gui::Window& window, std::string_view words);
