// The commands of a small popover, one below the other.
#pragma once

#include <vector>

#include "base/texts.h"
#include "gui/core/action.h"
#include "gui/element/element.h"

struct MenuEntry {
    Text label;
    gui::Fn<void(gui::Window&)> run{};
    gui::AnyAction action{};  // sent where there is nothing to run; its keys stand beside the label
    gui::Icon symbol{};
    bool danger = false, disabled = false;
};

struct EntryList {
    std::vector<MenuEntry> entries;
    gui::Fn<void(gui::Window&)> on_choose{};  // before the entry acts

    gui::El render(gui::Window& window) const;

private:
    gui::El row_of(const MenuEntry& entry) const;
};
