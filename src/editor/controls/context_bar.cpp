#include "editor/controls/context_bar.h"

#include <algorithm>

#include "editor/editor.h"
#include "editor/tool_options.h"
#include "ui/segmented_control.h"

using namespace gui;

void ContextBar::add_setting(NumField field, Length width) {
    field.on_change = [editor = Weak(editor), change = field.on_change](double typed, Window& window) {
        change(typed, window);
        if (const auto alive = editor.lock()) remember_tools(*alive);
    };
    add(std::move(field), width);
}

void ContextBar::add_tools(const char* id, std::span<const RelatedTool> tools) {
    SegmentedControl control{.id = id, .compact = true, .repeats = true};
    for (const RelatedTool& related : tools)
        control.segments.push_back({.label = related.label, .tip = {related.title, related.detail}});
    control.selected = std::ranges::find(tools, editor.tool, &RelatedTool::tool) - tools.begin();
    control.on_change = on(editor, [tools](Editor& editor, std::size_t index) { set_tool(editor, tools[index].tool); });
    add(row().id(std::string(id) + "-tip").tooltip(control.segments[control.selected].tip).add(control));
}
