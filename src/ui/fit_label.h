// A label on one line for places whose width changes. Where it is cut off, a tip shows it whole.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"

struct FitLabel {
    gui::ElementId id;
    Text text;
    std::optional<float> compact_below{};  // narrower than this, a label that doesn't fit shows nothing
    Text shorter{};                        // shows in place of a text that doesn't fit; nothing where neither does

    gui::El render(gui::Window& window) const;
};
