// What the bar above the canvas is made of.
#pragma once

#include <span>

#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"
#include "editor/tool.h"
#include "ui/overflow_row.h"

// One of the tools that share a button of the rail.
struct RelatedTool {
    Tool tool;
    Tr label, title, detail;
};

// What tools add their options to (CanvasTool::options), from left to right.
struct ContextBar {
    explicit ContextBar(Editor& editor) : editor(editor) {}

    template <class C>
    void add(C control, gui::Length width = {}) {
        controls.push_back({gui::row().w(width).shrink(0).items(gui::Center).add(std::move(control))});
    }
    // The field's value is a setting of the tool, which the next run remembers.
    void add_setting(gui::NumField field, gui::Length width = {});
    // To switch between them; the tool at work is one of them. The list has to last as long as the program.
    void add_tools(const char* id, std::span<const RelatedTool> tools);

    Editor& editor;
    std::vector<OverflowChild> controls;
};
