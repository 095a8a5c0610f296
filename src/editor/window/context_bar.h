// The bar above the canvas: what is selected or which tool is at work, and its options.
#pragma once

#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"

struct Editor;

// What tools add their options to (CanvasTool::options), from left to right.
struct ContextBar {
    explicit ContextBar(Editor& editor) : editor(editor) {}

    template <class C>
    void add(C control, gui::Length width = {}) {
        controls.push_back(gui::row().w(width).shrink(0).items(gui::Center).add(std::move(control)));
    }
    // The field's value is a setting of the tool, which the next run remembers.
    void add_setting(gui::NumField field, gui::Length width = {});

    Editor& editor;
    std::vector<gui::El> controls;
};

std::vector<gui::El> context_bar(Editor& editor);
