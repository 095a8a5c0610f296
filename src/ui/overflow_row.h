// A row that keeps as many of its children as there is room for, and the others behind a "more" button.
#pragma once

#include <vector>

#include "ui/entry_list.h"

struct OverflowChild {
    gui::El element;
    std::optional<MenuEntry> entry{};  // stands for it behind the button; without one it stays in the row
    bool stays = false;                // in the row, also where it could be made anew behind the button
};

struct OverflowRow {
    gui::ElementId id;
    std::vector<OverflowChild> children;
    double gap = 8;
    double reserve = 0;             // room that is left for others
    std::optional<double> end_x{};  // where the room ends in the window; else with the row
    bool start_aligned = false;     // drops its last children first; else the first ones
    bool occlude = false;           // keeps presses from what lies behind
    gui::El trailing{};             // behind the row
    // Makes all children anew for behind the button, in place of the entries. Any child may go there, the last first.
    gui::Fn<std::vector<OverflowChild>(gui::Window&)> overflow_renderer{};
    bool hugs = false;  // never wider than all its children together, hidden ones too

    gui::El render(gui::Window& window) const;

private:
    struct Measure;
    std::vector<bool> hidden_children(const Measure& measure) const;
    double width_without(const std::vector<bool>& hidden, const Measure& measure) const;
    gui::El group(const std::vector<bool>& hidden, const gui::State<Measure>& measure, gui::Window& window) const;
    gui::El more_button(const std::vector<bool>& hidden, gui::Window& window) const;
    gui::El panel(const std::vector<bool>& hidden, gui::Window& window) const;
};
