#include "editor/editor.h"

#include <algorithm>


Editor::Editor() = default;
Editor::~Editor() = default;

DocumentTab* Editor::document() {
    return active_tab && *active_tab < tabs.size() ? tabs[*active_tab].get() : nullptr;
}

DocumentTab* Editor::document(std::uint32_t number) {
    const auto found = std::ranges::find(tabs, number, [](const auto& tab) { return tab->number; });
    return found == tabs.end() ? nullptr : found->get();
}

const DocumentState* Editor::shown() const {
    if (preview) return &*preview;
    const DocumentTab* tab = document();
    return tab ? &tab->state() : nullptr;
}

LengthUnit Editor::units() const {
    const DocumentTab* tab = document();
    return tab ? tab->state().settings->units : LengthUnit::pixels;
}

const std::vector<Id>& Editor::selection() const {
    static const std::vector<Id> none;
    const DocumentTab* tab = document();
    return tab ? tab->selection : none;
}

void Editor::select(std::vector<Id> ids) {
    selected_points.clear();
    if (DocumentTab* tab = document()) tab->select(std::move(ids));
    notify();
}

CanvasTool* Editor::canvas_tool(Tool tool) {
    std::unique_ptr<CanvasTool>& made = tools_[static_cast<std::size_t>(tool)];
    if (!made) made = make_tool(tool);
    return made.get();
}
