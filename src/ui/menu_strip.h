// The application's menus inside a window: a button for each, or a single one for all.
#pragma once

#include "gui/element/element.h"

struct MenuStrip {
    bool compact = false;

    gui::El render(gui::Window& window) const;
};
