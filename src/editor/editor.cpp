#include "editor/editor.h"

#include <algorithm>

#include "document/bounds.h"
#include "document/hits.h"
#include "editor/canvas/text_edit.h"
#include "editor/canvas/tiles.h"

Editor::Editor() : objects_(std::make_unique<SpatialIndex>()) {}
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

Editor::Resting Editor::resting() const {
    if (const auto moved = drag ? drag->moved() : std::nullopt) return {document()->history.state().drawing, *moved};
    return {shown()->drawing, {}};
}

std::optional<Rect> Editor::selection_bounds() const {
    if (!shown() || selection().empty()) return {};
    const auto [drawing, offset] = resting();
    if (measured_.selection != selection() || measured_.drawing != drawing)
        measured_ = {drawing, selection(), ::selection_bounds(drawing, selection(), Extent::geometric)};
    if (!measured_.bounds) return {};
    const Rect& box = *measured_.bounds;
    return Rect{box.x0 + offset.x, box.y0 + offset.y, box.x1 + offset.x, box.y1 + offset.y};
}

const SpatialIndex& Editor::objects() const {
    if (const DocumentState* state = shown()) objects_->follow(state->drawing);
    return *objects_;
}

CanvasTool* Editor::canvas_tool(Tool tool) const {
    std::unique_ptr<CanvasTool>& made = tools_[static_cast<std::size_t>(tool)];
    if (!made) made = make_tool(tool);
    return made.get();
}
