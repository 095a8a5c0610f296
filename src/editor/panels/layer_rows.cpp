#include "editor/panels/layer_rows.h"

#include <algorithm>

#include "document/tree.h"
#include "editor/editor.h"
#include "editor/labels.h"
#include "text/characters.h"

static constexpr int deepest = 6;  // files may nest without end

void LayerRows::follow(const OpenDocument& document, FoldedRows& folded, std::string_view wanted) {
    const History& history = document.history;
    const Document& drawing = history.state().drawing;
    const std::string words = lower_case(trim_white_space(wanted));
    if (layers_ != drawing.layers || folded_ != folded.ids || wanted_ != words) {
        layers_ = drawing.layers;
        folded_ = folded.ids;
        wanted_ = words;
        walk();
    }
    constexpr std::size_t many = 100;
    if (!std::exchange(folded.seen, true) && rows_.size() > many) {
        fold_groups(folded);
        folded_ = folded.ids;
        walk();
    }
    if (selection_ != history.selection) {
        selection_ = sorted_ = history.selection;
        std::ranges::sort(sorted_);
        looks_for_selected_ = true;
    }
    if (!looks_for_selected_ || *height <= 0) return;
    unfold_selected(drawing, folded);
    show_selected();
}

void LayerRows::walk() {
    rows_.clear();
    add(layers_, 0, 0);
}

void LayerRows::fold_groups(FoldedRows& folded) const {
    for (const LayerRow& row : rows_)
        if (children(*row.node) && !std::holds_alternative<Layer>(row.node->kind)) folded.ids.insert(row.id);
}

// So that one of them shows.
void LayerRows::unfold_selected(const Document& drawing, FoldedRows& folded) {
    if (selection_.empty() || is_search()) return;
    if (std::ranges::any_of(rows_, [&](const LayerRow& row) { return is_selected(row.id); })) return;
    Id id = selection_.front();
    for (int depth = 0; depth != deepest; ++depth) {
        const auto parent = find_parent(drawing, id);
        if (!parent || !parent->node) break;
        id = parent->node->id;
        folded.ids.erase(id);
    }
    if (folded_ == folded.ids) return;
    folded_ = folded.ids;
    walk();
}

bool LayerRows::is_selected(Id id) const { return std::ranges::binary_search(sorted_, id); }

void LayerRows::add(const Nodes& nodes, int depth, std::uint32_t layer) {
    std::uint32_t at = static_cast<std::uint32_t>(nodes.size());
    for (auto block = nodes.blocks().rbegin(); block != nodes.blocks().rend(); ++block)
        for (auto node = (*block)->rbegin(); node != (*block)->rend(); ++node) {
            if (depth == 0) layer = --at;
            const Id id = (*node)->id;
            if (!is_search() || lower_case(caption(**node)).contains(wanted_))
                rows_.push_back({&**node, id, layer, static_cast<std::uint8_t>(depth)});
            const bool shows_inside = depth < deepest && (is_search() || !is_folded(id));
            if (const Nodes* inside = shows_inside ? children(**node) : nullptr) add(*inside, depth + 1, layer);
        }
}

void LayerRows::show_selected() {
    looks_for_selected_ = false;
    const auto selected = [&](const LayerRow& row) { return is_selected(row.id); };
    // Only what shows whole is in sight.
    const std::size_t first = std::min(rows_.size(), static_cast<std::size_t>(std::ceil(*offset / row_height)));
    const std::size_t last =
        std::clamp(static_cast<std::size_t>((*offset + *height) / row_height), first, rows_.size());
    if (std::any_of(rows_.begin() + first, rows_.begin() + last, selected)) return;
    const auto found = std::ranges::find_if(rows_, selected);
    if (found == rows_.end()) return;
    const double middle = (double(found - rows_.begin()) + 0.5) * row_height;
    offset.quietly() = std::max(0.0, middle - *height / 2);
}
