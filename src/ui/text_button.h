// The program's own button, for cards, tours and welcome pages. Forms and sheets use those of the kit.
#pragma once

#include "gui/element/element.h"
#include "ui/looks.h"
#include "ui/tip.h"

enum class ButtonSize : std::uint8_t { small, medium, large };
enum class ButtonVariant : std::uint8_t { primary, secondary, ghost, danger };

struct TextButton {
    gui::ElementId id;
    Text label;
    Press on_click{};
    ButtonVariant variant = ButtonVariant::primary;
    ButtonSize size = ButtonSize::small;
    gui::Icon icon{};
    std::string shortcut{};  // as in key bindings, for the tip
    Tip tip{};
    bool full_width = false;  // as wide as its parent; a long label is cut
    bool disabled = false;

    gui::El render(gui::Window& window) const;
};
