#include "document/tree.h"

#include <cassert>
#include <unordered_map>

namespace {

using Way = std::vector<Finder::Step>;

Way way_to(const Document& document, Id id) { return document.finder.way_to(document.layers, id); }

bool is_clip_of(const Node& node, const Node& parent) {
    const ClipGroup* group = std::get_if<ClipGroup>(&parent.kind);
    return group && &*group->clip == &node;
}

// Leads to many objects of one drawing for changing them, and copies what lies on the way to several only once.
class Editing {
public:
    Editing(Document& document, std::span<const Id> ids) : document_(document) {
        ways_.reserve(ids.size());
        for (const Id id : ids) ways_.push_back(way_to(document, id));  // all before the first copy
    }

    const std::vector<Way>& ways() const { return ways_; }

    Node* reach(std::span<const Finder::Step> way) {
        Node* node = nullptr;
        for (const Finder::Step& step : way) {
            Node*& reached = reached_[step.node];
            if (!reached) reached = edit_child(node, step);
            node = reached;
            if (!node) break;
        }
        return node;
    }

    Shared<Node> take(const Way& way) {
        if (way.empty()) return {};
        const Finder::Step& last = way.back();
        if (way.size() > 1 && is_clip_of(*last.node, *way[way.size() - 2].node)) return {};
        Node* parent = way.size() > 1 ? reach(std::span(way).first(way.size() - 1)) : nullptr;
        if (way.size() > 1 && !parent) return {};
        Nodes& siblings = parent ? *children(*parent) : document_.layers;
        const auto place = siblings.find(as_it_is_now(last.node), last.block);
        return place ? siblings.take(*place) : Shared<Node>();
    }

private:
    const Node* as_it_is_now(const Node* node) const {
        const auto reached = reached_.find(node);
        return reached == reached_.end() ? node : reached->second;
    }

    Node* edit_child(Node* parent, const Finder::Step& step) {
        if (parent && is_clip_of(*step.node, *parent)) return &std::get<ClipGroup>(parent->kind).clip.edit();
        Nodes& siblings = parent ? *children(*parent) : document_.layers;
        const auto place = siblings.find(step.node, step.block);
        return place ? &siblings.edit(*place).edit() : nullptr;  // none: taken out by now
    }

    Document& document_;
    std::vector<Way> ways_;
    std::unordered_map<const Node*, Node*> reached_;  // from each object as it was to its copy
};

}  // namespace

std::optional<Found> find_node(const Document& document, Id id) {
    const Way way = way_to(document, id);
    if (way.empty()) return {};
    Found found{way.back().node, {}};
    for (const Finder::Step& step : way) found.world = found.world * step.node->transform;
    return found;
}

std::optional<ParentLookup> find_parent(const Document& document, Id id) {
    const Way way = way_to(document, id);
    if (way.empty()) return {};
    ParentLookup parent;
    for (std::size_t level = 0; level + 1 != way.size(); ++level) {
        if (parent.node && is_clip_of(*way[level].node, *parent.node)) return {};
        parent.node = way[level].node;
        parent.world = parent.world * parent.node->transform;
    }
    const Nodes& siblings = parent.node ? *children(*parent.node) : document.layers;
    if (!parent.node || !is_clip_of(*way.back().node, *parent.node))
        parent.child_index = siblings.index_of(*siblings.find(way.back().node, way.back().block));
    return parent;
}

bool is_locked_or_hidden(const Document& document, Id id) {
    const Node* parent = nullptr;
    bool found = false;
    for (const Finder::Step& step : way_to(document, id)) {
        if (parent && is_clip_of(*step.node, *parent)) return false;  // clips follow their groups
        parent = step.node;
        found = found || parent->locked || !parent->visible;
    }
    return found;
}

bool contains_id(const Node& node, Id id) {
    const auto is_or_contains = [&](const Shared<Node>& inner) { return inner->id == id || contains_id(*inner, id); };
    const ClipGroup* group = std::get_if<ClipGroup>(&node.kind);
    if (group && is_or_contains(group->clip)) return true;
    const Nodes* inside = children(node);
    return inside && std::any_of(inside->begin(), inside->end(), is_or_contains);
}

void walk_nodes(const Nodes& nodes, const Transform& parent, const Visit& visit) {
    const auto walk = [&](auto& self, const Node& node, const Transform& outer) -> void {
        const Transform world = outer * node.transform;
        visit(node, world);
        if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) self(self, *group->clip, world);
        if (const Nodes* inside = children(node))
            for (const Shared<Node>& child : *inside) self(self, *child, world);
    };
    for (const Shared<Node>& node : nodes) walk(walk, *node, parent);
}

Node* find_node_mut(Document& document, Id id) {
    const std::vector<Node*> found = edit_nodes(document, {&id, 1});
    return found.empty() ? nullptr : found.front();
}

std::vector<Node*> edit_nodes(Document& document, std::span<const Id> ids) {
    Editing editing(document, ids);
    std::vector<Node*> nodes;
    for (const Way& way : editing.ways())
        if (Node* node = editing.reach(way)) nodes.push_back(node);
    return nodes;
}

std::optional<InsertionPoint> insertion_point_after(const Document& document, Id id) {
    const auto parent = find_parent(document, id);
    if (!parent || !parent->node || !parent->child_index) return {};
    const auto parent_inverse = inverse(parent->world);
    if (!parent_inverse) return {};
    return InsertionPoint{parent->node->id, *parent->child_index + 1, *parent_inverse};
}

void insert_node(Document& document, Id parent, std::size_t index, Shared<Node> node) {
    const auto found = find_node(document, parent);
    if (!found || !children(*found->node)) return;
    Nodes& siblings = *children(*find_node_mut(document, parent));
    siblings.insert(std::min(index, siblings.size()), std::move(node));
}

std::vector<Shared<Node>> remove_nodes(Document& document, std::span<const Id> ids) {
    Editing editing(document, ids);
    std::vector<Shared<Node>> removed;
    for (const Way& way : editing.ways())
        if (Shared<Node> node = editing.take(way)) removed.push_back(std::move(node));
    return removed;
}

Node copy_with_new_ids(Document& document, const Node& node) {
    Node copy = node;
    copy.id = document.next_id++;
    if (ClipGroup* group = std::get_if<ClipGroup>(&copy.kind)) group->clip = copy_with_new_ids(document, *group->clip);
    if (Nodes* inside = children(copy))
        for (const Shared<Node>& child : std::exchange(*inside, {}))
            inside->push_back(copy_with_new_ids(document, *child));
    return copy;
}

Nodes copy_nodes_into_space(const Document& document, std::span<const Id> ids, const Transform& from_page) {
    Nodes copies;
    for (const Id id : ids) {
        const auto found = find_node(document, id);
        if (!found) continue;
        Node copy = *found->node;
        copy.transform = from_page * found->world;
        copies.push_back(std::move(copy));
    }
    return copies;
}
