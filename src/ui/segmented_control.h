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
    bool lends_room = false;  // with full_width: long labels take what short ones can spare
    bool wrap = false;        // onto further rows
    bool repeats = false;     // tells also of clicks on the selected one
    Text name{};              // for assistive technology, where no text stands before it

    gui::El render(gui::Window& window) const;

private:
    gui::El segment(std::size_t index, gui::Focus focus, bool whole_label) const;
    double least_width(const Segment& segment) const;
    double least_width() const;
    double whole_width(const Segment& segment) const;
    bool has_room_for_labels(gui::Window& window, gui::El& track) const;
};
