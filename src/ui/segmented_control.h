// A row of choices that exclude each other.
#pragma once

#include <vector>

#include "gui/element/element.h"
#include "ui/tip.h"

struct SegmentedControl {
    struct Segment {
        Text label{};
        gui::Icon icon{};
        Tip tip{};
    };

    gui::ElementId id;
    std::vector<Segment> segments;
    std::size_t selected = 0;
    gui::Fn<void(std::size_t, gui::Window&)> on_change{};
    bool compact = false;
    bool full_width = false;  // as wide as its parent, in equal shares
    bool wrap = false;        // onto further rows

    gui::El render(gui::Window& window) const;

private:
    gui::El segment(std::size_t index, gui::Focus focus) const;
    double least_width(const Segment& segment) const;
    double least_width() const;
};
