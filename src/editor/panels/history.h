// The steps of the history, to go back to one of them.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El history_panel(Editor& editor);
