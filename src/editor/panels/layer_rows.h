// The tree of a drawing as a flat list of rows, topmost first. It is walked anew only after a change.
#pragma once

#include <string>
#include <unordered_set>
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

// What holds objects that don't show in the tree.
struct FoldedRows {
    std::unordered_set<Id> ids;
    bool seen = false;  // the groups of large drawings are folded when they show for the first time
};

class LayerRows {
public:
    static constexpr double row_height = 32;

    explicit LayerRows(gui::State<double> offset = {}) : offset(std::move(offset)) {}

    // Only rows with the wanted words stay; all do without any. Brings a row into sight when something was selected
    // elsewhere; a click in the list then moves nothing.
    void follow(const OpenDocument& document, FoldedRows& folded, std::string_view wanted);

    const std::vector<LayerRow>& rows() const { return rows_; }
    const Node& layer_of(const LayerRow& row) const { return *layers_[row.layer]; }
    bool is_selected(Id id) const;
    bool is_folded(Id id) const { return folded_.contains(id); }
    bool is_search() const { return !wanted_.empty(); }

    const gui::State<double> offset, height;  // of the part that shows

private:
    void walk();
    void add(const Nodes& nodes, int depth, std::uint32_t layer);
    void fold_groups(FoldedRows& folded) const;
    void unfold_selected(const Document& drawing, FoldedRows& folded);
    void show_selected();

    Nodes layers_;  // keeps the nodes alive
    std::vector<LayerRow> rows_;
    std::unordered_set<Id> folded_;
    std::string wanted_;  // in small letters
    std::vector<Id> selection_, sorted_;
    bool looks_for_selected_ = false;
};
