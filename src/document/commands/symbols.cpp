#include "document/commands/symbols.h"

#include "document/commands/arrange.h"
#include "document/selection.h"

std::vector<Id> make_symbol_from_selection(Document& document, std::span<const Id> ids, std::string name) {
    const std::vector<Id> objects = without_clips(document, editable_selection(document, ids));
    const auto box = selection_bounds(document, objects, Extent::geometric);
    const auto place = box ? insertion_point_after(document, objects.back()) : std::nullopt;
    if (!place) return {ids.begin(), ids.end()};
    const Point center = box->center();
    Id symbol = 1;
    for (const Shared<Symbol>& other : document.symbols) symbol = std::max(symbol, other->id + 1);
    document.symbols.push_back(
        Symbol{symbol, std::move(name), copy_nodes_into_space(document, objects, translation(-center))});
    const Id instance = replace_with_node(document, *place, objects, Instance{symbol});
    find_node_mut(document, instance)->transform = place->parent_inverse * translation(center);
    return {instance};
}

std::vector<Id> place_symbol_instance(Document& document, Id layer, Id symbol, Point at) {
    if (!find_symbol(document, symbol)) return {};
    Node node;
    node.id = document.next_id++;
    node.transform = translation(at);
    node.kind = Instance{symbol};
    const auto placed = add_to_editable_layer(document, layer, std::move(node));
    return placed ? std::vector{*placed} : std::vector<Id>();
}

std::vector<Id> break_symbol_instances(Document& document, std::span<const Id> ids) {
    std::vector<Id> selection, instances;
    for (const Id id : top_level_selection(document, ids)) {
        const Instance* instance = std::get_if<Instance>(&find_node(document, id)->node->kind);
        if (instance && !find_symbol(document, instance->symbol)) continue;
        selection.push_back(id);
        if (instance) instances.push_back(id);
    }
    for (Node* node : edit_nodes(document, instances)) {
        Group group;
        for (const Shared<Node>& child : find_symbol(document, std::get<Instance>(node->kind).symbol)->children)
            group.children.push_back(copy_with_new_ids(document, *child));
        node->kind = std::move(group);
    }
    return selection;
}

std::unordered_map<Id, std::size_t> count_symbol_instances(const Nodes& nodes) {
    std::unordered_map<Id, std::size_t> counts;
    walk_nodes(nodes, {}, [&](const Node& node, const Transform&) {
        if (const Instance* instance = std::get_if<Instance>(&node.kind)) ++counts[instance->symbol];
    });
    return counts;
}
