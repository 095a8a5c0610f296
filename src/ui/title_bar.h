// The top of a window that has no system caption: logo, menus, controls, title and caption buttons. Its free space
// moves the window.
#pragma once

#include "ui/menu_strip.h"
#include "ui/overflow_row.h"

struct TitleBar {
    std::vector<gui::El> leading{};
    std::vector<OverflowChild> trailing{};
    gui::El title{};
    std::optional<MenuStrip> menu{};
    bool transparent = false;
    bool keep_title_width = false;

    gui::El render(gui::Window& window) const;
};
