#include "effects/replace.h"

// All change at once in the end: an edit for each would copy the lists that hold them again and again.
void replace_objects(Document& document, std::span<const Id> ids, Progress& progress, const Remake& remake) {
    Document data;
    std::vector<Id> changed;
    std::vector<Node> made;
    for (std::size_t i = 0; i != ids.size() && !progress.stopped(); ++i) {
        progress.at(static_cast<double>(i) / static_cast<double>(ids.size()));
        const auto found = find_node(document, ids[i]);
        auto node = found ? remake(*found, data) : std::nullopt;
        if (!node) continue;
        changed.push_back(ids[i]);
        made.push_back(std::move(*node));
    }
    if (changed.empty()) return;
    const std::vector<Node*> nodes = edit_nodes(document, changed);
    for (std::size_t i = 0; i != nodes.size(); ++i) *nodes[i] = std::move(made[i]);
    if (!data.assets->empty()) document.assets.edit().insert(data.assets->begin(), data.assets->end());
}
