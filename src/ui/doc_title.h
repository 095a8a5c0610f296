// Which drawing a window shows: a badge, its name, and whether it is saved.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"

struct DocTitle {
    Text title;
    Text status{};
    gui::Hsla badge_color;
    gui::Icon icon;

    gui::El render(gui::Window& window) const;
};
