// A section of a panel that explains itself: to the pointer in a tip, to the keyboard below its title.
#pragma once

#include <vector>

#include "base/texts.h"
#include "gui/element/element.h"

struct HelpSection {
    gui::ElementId id;
    Text title, body;
    std::vector<gui::El> children{};

    gui::El render(gui::Window& window) const;
};
