#include "editor/editor.h"

#include <algorithm>

#include "document/bounds.h"
#include "editor/canvas/text_edit.h"

Editor::Editor() = default;
Editor::~Editor() = default;

OpenDocument* Editor::document() { return active_tab && *active_tab < tabs.size() ? tabs[*active_tab].get() : nullptr; }

OpenDocument* Editor::document(std::uint32_t number) {
    const auto found = std::ranges::find(tabs, number, [](const auto& tab) { return tab->number; });
    return found == tabs.end() ? nullptr : found->get();
}

const DocumentState* Editor::shown() const {
    if (preview) return &*preview;
    const OpenDocument* tab = document();
    return tab ? &tab->history.state() : nullptr;
}

LengthUnit Editor::units() const {
    const OpenDocument* tab = document();
    return tab ? tab->history.state().settings->units : LengthUnit::pixels;
}

const std::vector<Id>& Editor::selection() const {
    static const std::vector<Id> none;
    const OpenDocument* tab = document();
    return tab ? tab->history.selection : none;
}

void Editor::select(std::vector<Id> ids) {
    selected_points.clear();
    if (OpenDocument* tab = document()) tab->history.select(std::move(ids));
    notify();
}

std::optional<Rect> Editor::selection_bounds() const {
    const DocumentState* state = shown();
    if (!state || selection().empty()) return {};
    return ::selection_bounds(state->drawing, selection(), Extent::geometric);
}

CanvasTool* Editor::canvas_tool(Tool tool) {
    std::unique_ptr<CanvasTool>& made = tools_[static_cast<std::size_t>(tool)];
    if (!made) made = make_tool(tool);
    return made.get();
}
