// A number between two limits, on a track and as text. Its owner keeps the value and draws it again when it changes.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"

enum class TrackStyle : std::uint8_t { blue_to_amber, green_to_magenta, plain };

struct Slider {
    gui::ElementId id;
    Text label;
    Text suffix{}, tooltip{};
    double value = 0, min = 0, max = 100;
    double default_value = 0;  // where a double click leads back to
    double step = 1;           // 0: any value
    int decimals = 0;
    gui::Fn<void(double, gui::Window&)> on_change{};
    TrackStyle track_style = TrackStyle::plain;

    gui::El render(gui::Window& window) const;

private:
    class State;
    double fraction(double of) const;
    bool is_reset() const;
    gui::El header(const gui::Entity<State>& state) const;
    gui::El track(const gui::Entity<State>& state, gui::Focus focus) const;
};
