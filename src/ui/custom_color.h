// A free choice of color for one value: a swatch that opens the color picker.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"
#include "ui/hsb.h"

// The swatch alone. What opens, and when, is up to its owner.
struct ColorTrigger {
    gui::ElementId id;
    std::optional<Rgb> color{};  // none chosen yet
    bool none = false;           // the value has no color at all
    bool active = false;         // its picker is open
    bool enabled = true;
    Text name{};  // what it colors, for assistive technology

    gui::El render(gui::Window& window) const;
};

struct CustomColor {
    gui::ElementId id;
    Color color{};
    bool no_color = false;  // shows that none is chosen; the picker starts with `color` all the same
    bool none = false;      // the value has no color at all
    gui::Fn<void(Color, gui::Window&)> on_change{};
    gui::Fn<void(std::optional<Color>)> on_follow{};  // the color at hand, for a preview; none ends it
    gui::Anchor anchor = gui::Anchor::bottom_left;
    bool enabled = true;
    bool open = false;  // opens the picker
    gui::El code{};     // beside the swatch, and easier to hit
    Text name{};        // what it colors, for assistive technology

    gui::El render(gui::Window& window) const;
};
