// A square button that shows an icon alone.
#pragma once

#include <optional>

#include "gui/core/action.h"
#include "gui/element/element.h"
#include "ui/tip.h"

struct IconButton {
    gui::ElementId id;
    gui::Icon icon;
    Tip tip{};  // its title is also the button's name
    gui::Fn<void(gui::Click&, gui::Window&)> on_click{};
    gui::AnyAction action{};  // sent where there is no `on_click`; the tip shows its keys
    bool selected = false, disabled = false;
    std::optional<bool> checked{};  // for readers, where only the icon shows what is on
    gui::Focus focus{};             // where it can go to another button

    gui::El render(gui::Window& window) const;
};
