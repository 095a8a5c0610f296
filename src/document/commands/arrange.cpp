#include "document/commands/arrange.h"

#include <algorithm>
#include <functional>

#include "base/parallel.h"
#include "document/adopt.h"
#include "document/commands/transform.h"
#include "document/create.h"
#include "document/selection.h"

Id replace_with_node(Document& document, const InsertionPoint& place, std::span<const Id> replaced, NodeKind kind) {
    Node node;
    node.id = document.next_id++;
    const Id id = node.id;
    // It holds nothing yet: the objects must not be in the tree twice.
    node.kind = Group();
    insert_node(document, place.parent, place.index, std::move(node));
    remove_nodes(document, replaced);
    if (Node* inserted = find_node_mut(document, id)) inserted->kind = std::move(kind);
    return id;
}

std::vector<Id> replace_node(Document& document, Id id, std::vector<Shared<Node>> by) {
    if (without_clips(document, {id}).empty()) return {id};
    const ParentLookup parent = *find_parent(document, id);
    const Id holder = parent.node->id;
    std::size_t at = *parent.child_index;
    remove_nodes(document, {&id, 1});
    Nodes& siblings = *children(*find_node_mut(document, holder));
    std::vector<Id> ids;
    for (Shared<Node>& node : by) {
        ids.push_back(node->id);
        siblings.insert(at++, std::move(node));
    }
    return ids;
}

std::vector<Id> group_selection(Document& document, std::span<const Id> ids) {
    const std::vector<Id> objects = without_clips(document, top_level_selection(document, ids));
    const auto place = objects.empty() ? std::nullopt : insertion_point_after(document, objects.back());
    if (!place) return {ids.begin(), ids.end()};
    Group group;
    group.children = copy_nodes_into_space(document, objects, place->parent_inverse);
    return {replace_with_node(document, *place, objects, std::move(group))};
}

static Id count_ids(const Node& node) {
    Id count = 1;
    if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) count += count_ids(*group->clip);
    if (const Nodes* inside = children(node))
        for (const Shared<Node>& child : *inside) count += count_ids(*child);
    return count;
}

// Copies with ids of their own, each changed a little. Threads share the work, and ids are the same as if one did it.
static std::vector<Shared<Node>> copies_of(Document& document, std::span<const Node* const> originals,
                                           const std::function<void(Node& copy, std::size_t number)>& change) {
    constexpr std::size_t share = 256;
    std::vector<Id> first_ids(originals.size());
    for_each_in_parallel(
        originals.size(), [&](std::size_t i) { first_ids[i] = count_ids(*originals[i]); }, share);
    for (Id& id : first_ids) id = std::exchange(document.next_id, document.next_id + id);
    std::vector<Shared<Node>> copies(originals.size());
    in_parallel((copies.size() + share - 1) / share, [&](Turns& turns) {
        Document ids;
        for (std::size_t turn; turns.take(turn);)
            for (std::size_t i = turn * share; i != std::min((turn + 1) * share, copies.size()); ++i) {
                ids.next_id = first_ids[i];
                Node copy = copy_with_new_ids(ids, *originals[i]);
                change(copy, i);
                copies[i] = std::move(copy);
            }
    });
    return copies;
}

static std::vector<Id> ids_of(const std::vector<Shared<Node>>& nodes) {
    std::vector<Id> ids;
    for (const Shared<Node>& node : nodes) ids.push_back(node->id);
    return ids;
}

std::vector<Id> duplicate_selection(Document& document, std::span<const Id> ids, Point offset, Patterns patterns) {
    const std::vector<Id> objects = without_clips(document, top_level_selection(document, ids));
    std::vector<const Node*> originals;
    std::vector<Transform> worlds;
    for (const Id id : objects) {
        const Found original = *find_node(document, id);
        originals.push_back(original.node);
        worlds.push_back(original.world);
    }
    std::vector<Shared<Node>> copies = copies_of(document, originals, [&](Node& copy, std::size_t i) {
        if (offset != Point()) transform_node(copy, worlds[i], translation(offset), patterns);
    });
    const std::vector<Id> copied = ids_of(copies);
    insert_nodes_above(document, objects, std::move(copies));
    return copied;
}

void delete_selection(Document& document, std::span<const Id> ids) {
    remove_nodes(document, editable_selection(document, ids));
}

void move_selection_to_layer(Document& document, std::span<const Id> ids, Id id) {
    const auto layer = find_layer(document, id);
    if (!layer || !children(*document.layers[*layer])) return;
    const Node* target = &*document.layers[*layer];
    const auto from_page = inverse(target->transform);
    if (!from_page) return;
    std::vector<Id> objects = without_clips(document, top_level_selection(document, ids));
    std::erase_if(objects, [&](Id id) { return find_parent(document, id)->node == target; });
    const Nodes moved = copy_nodes_into_space(document, objects, *from_page);
    remove_nodes(document, objects);
    Nodes& objects_there = *children(document.layers.edit(*layer).edit());
    for (const Shared<Node>& node : moved) objects_there.push_back(node);
}

// Where something goes that is dropped onto this object.
static std::optional<InsertionPoint> place_on(const Document& document, Id onto) {
    const Found target = *find_node(document, onto);
    if (!std::holds_alternative<Layer>(target.node->kind)) return insertion_point_after(document, onto);
    const auto from_page = inverse(target.world);
    return from_page ? std::optional(InsertionPoint{onto, children(*target.node)->size(), *from_page}) : std::nullopt;
}

void drop_node(Document& document, Id dragged, Id onto) {
    const auto from = find_parent(document, dragged), to = find_parent(document, onto);
    if (dragged == onto || !from || !to || is_locked_or_hidden(document, dragged)) return;
    if (!from->node) {
        if (!to->node) document.layers.insert(*to->child_index, document.layers.take(*from->child_index));
        return;
    }
    if (!from->child_index || contains_id(*find_node(document, dragged)->node, onto)) return;
    const auto place = place_on(document, onto);
    if (!place) return;
    const Nodes moved = copy_nodes_into_space(document, {&dragged, 1}, place->parent_inverse);
    remove_nodes(document, {&dragged, 1});
    // Asked again: the object may have stood below in the same list.
    insert_node(document, place->parent, place_on(document, onto)->index, moved.front());
}

std::optional<std::size_t> editable_layer(const Document& document, Id wanted) {
    const auto takes_objects = [&](std::size_t layer) {
        return is_editable_layer(*document.layers[layer]) && children(*document.layers[layer]);
    };
    if (const auto layer = find_layer(document, wanted); layer && takes_objects(*layer)) return layer;
    for (std::size_t layer = document.layers.size(); layer-- > 0;)
        if (takes_objects(layer)) return layer;
    return {};
}

std::optional<Id> add_to_editable_layer(Document& document, Id layer, Node node) {
    const auto found = editable_layer(document, layer);
    return found ? std::optional(add_to_layer(document, *found, std::move(node))) : std::nullopt;
}

std::vector<Id> paste_nodes(DocumentState& state, const Clip& clip, const PasteTarget& target) {
    Document& document = state.drawing;
    const auto above =
        target.placement == PastePlacement::in_layer ? std::nullopt : insertion_point_after(document, target.anchor);
    const auto layer = editable_layer(document, target.layer);
    if (!above && !layer) return {};

    std::vector<const Node*> originals;
    for (const Shared<Node>& node : clip.nodes) originals.push_back(&*node);
    const Transform place = (above ? above->parent_inverse : Transform()) * translation(target.offset);
    const auto move = [&](Node& copy, std::size_t) { change_space(copy, place); };
    Nodes copies;
    for (Shared<Node>& copy : copies_of(document, originals, move)) copies.push_back(std::move(copy));
    DocumentState source({.symbols = clip.symbols, .patterns = clip.patterns, .assets = clip.assets});
    source.text_styles = clip.text_styles;
    copies = adopt_nodes(state, source, std::move(copies));  // nobody shares them yet, so they are copied only once

    Nodes& siblings = *children(above ? *find_node_mut(document, above->parent) : document.layers.edit(*layer).edit());
    std::size_t at = siblings.size();
    if (above) at = above->index - (target.placement == PastePlacement::behind);
    std::vector<Id> pasted;
    for (const Shared<Node>& copy : copies) {
        pasted.push_back(copy->id);
        siblings.insert(at++, copy);
    }
    return pasted;
}
