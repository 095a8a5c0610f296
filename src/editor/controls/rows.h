// What the inspector, the context bar and the sheets are made of: sections, labelled rows, choices, swatches.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "ui/segmented_control.h"

gui::El panel_section(const Text& title);  // a column, to add rows to

// A control behind its label, in the columns that all rows share.
constexpr double label_width = 88;
gui::El labelled_row(const Text& label, gui::El control, double width = label_width);
template <gui::Component C>
gui::El labelled_row(const Text& label, C control, double width = label_width) {
    return labelled_row(label, gui::row().fill().items(gui::Center).add(std::move(control)), width);
}
// For menus, which take all the room that the label leaves.
template <gui::Component C>
gui::El wide_row(const Text& label, C menu, double width = label_width) {
    return labelled_row(label, gui::col().fill().add(std::move(menu)), width);
}

// One of a few values, side by side. None is chosen while the value is none of them. A click on the chosen one counts
// as well: other selected objects may differ.
template <class T>
struct Choices {
    gui::ElementId id;
    std::vector<std::pair<Text, T>> choices;
    std::optional<T> value{};
    gui::Fn<void(T, gui::Window&)> on_change{};
    bool full_width = true;  // in equal shares; else as wide as the words
    Text name{};             // for assistive technology, where no text stands before it

    gui::El render(gui::Window& window) const {
        SegmentedControl control{
            .id = id,
            .selected = choices.size(),
            .compact = true,
            .full_width = full_width,
            .lends_room = full_width,
            .repeats = true,
            .name = name};
        for (const auto& [label, choice] : choices) {
            if (value == choice) control.selected = control.segments.size();
            control.segments.push_back({.label = label});
        }
        control.on_change = [choices = choices, change = on_change](std::size_t index, gui::Window& window) {
            if (change) change(choices[index].second, window);
        };
        return control.render(window);
    }
};

// Two buttons that put an entry of a list in the place of the one above or below it. The keyboard focus goes along.
gui::El move_buttons(std::string_view list, std::size_t at, std::optional<std::size_t> above,
                     std::optional<std::size_t> below, const gui::Fn<void(std::size_t other)>& swap);

// A square of a color, or with the mark of none.
gui::El swatch(gui::ElementId id, const std::optional<Color>& color, double size = 26, bool selected = false);
