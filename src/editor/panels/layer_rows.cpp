#include "editor/panels/layer_rows.h"

#include <algorithm>

#include "editor/editor.h"

void LayerRows::follow(const OpenDocument& document) {
    const History& history = document.history;
    if (layers_ != history.state().drawing.layers) {
        layers_ = history.state().drawing.layers;
        rows_.clear();
        add(layers_, 0, 0);
    }
    if (selection_ != history.selection) {
        selection_ = sorted_ = history.selection;
        std::ranges::sort(sorted_);
        looks_for_selected_ = true;
    }
    if (looks_for_selected_ && *height > 0) show_selected();
}

bool LayerRows::is_selected(Id id) const { return std::ranges::binary_search(sorted_, id); }

void LayerRows::add(const Nodes& nodes, int depth, std::uint32_t layer) {
    constexpr int deepest = 6;
    std::uint32_t at = static_cast<std::uint32_t>(nodes.size());
    for (auto block = nodes.blocks().rbegin(); block != nodes.blocks().rend(); ++block)
        for (auto node = (*block)->rbegin(); node != (*block)->rend(); ++node) {
            if (depth == 0) layer = --at;
            rows_.push_back({&**node, (*node)->id, layer, static_cast<std::uint8_t>(depth)});
            if (const Nodes* inside = depth < deepest ? children(**node) : nullptr) add(*inside, depth + 1, layer);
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
