// What assistive technology learns of a window.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "gui/element/element.h"

namespace gui {

struct AccessiblePart {
    std::uint64_t key = 0;   // the same in later frames
    int parent = -1;         // the index of the part around it; -1: the window
    Role role = Role::none;  // none: plain text
    std::string name, description, value;
    std::uint64_t occasion = 0;  // with another one, the same words are news
    std::optional<bool> checked;
    Rect at{};  // empty: scrolled away
    bool focusable = false, focused = false, disabled = false;
    bool can_press = false;  // as with a click
};

}  // namespace gui
