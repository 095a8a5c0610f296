// The settings window, of which there is one at most.
#pragma once

#include "editor/editor.h"

// Brings it to the front where it is open. Without a page it stays on the one that it shows.
void open_settings(Editor& editor, std::string_view page = {});
