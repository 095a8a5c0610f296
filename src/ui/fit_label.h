// A label on one line for places whose width changes. Where it is cut off, a tip shows it whole.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"

struct FitLabel {
    gui::ElementId id;
    Text text;
    std::optional<float> compact_below{};  // narrower than this, a label that doesn't fit shows nothing

    gui::El render(gui::Window& window) const;
};
