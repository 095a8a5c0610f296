// The tree of a drawing as a flat list of rows, topmost first. It is walked anew only after a change.
#pragma once

#include <vector>

#include "document/node.h"
#include "gui/element/element.h"

struct OpenDocument;

struct LayerRow {
    const Node* node;
    Id id;                // of the node: looking through all rows then touches no nodes
    std::uint32_t layer;  // that it stands in, counted at the top level from below
    std::uint8_t depth;   // 0: a layer at the top level
};

class LayerRows {
public:
    static constexpr double row_height = 32;

    explicit LayerRows(gui::State<double> offset = {}) : offset(std::move(offset)) {}

    // Brings a row into sight when something was selected elsewhere; a click in the list then moves nothing.
    void follow(const OpenDocument& document);

    const std::vector<LayerRow>& rows() const { return rows_; }
    const Node& layer_of(const LayerRow& row) const { return *layers_[row.layer]; }
    bool is_selected(Id id) const;

    const gui::State<double> offset, height;  // of the part that shows

private:
    void add(const Nodes& nodes, int depth, std::uint32_t layer);
    void show_selected();

    Nodes layers_;  // keeps the nodes alive
    std::vector<LayerRow> rows_;
    std::vector<Id> selection_, sorted_;
    bool looks_for_selected_ = false;
};
