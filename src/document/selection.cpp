/*
 * Turns ids that may be unordered, repeated or gone into the objects a command works on. wholes_of
 * gives each object a place, its positions from the top layer down, sorts by it and drops what
 * lies in an object already taken; the top-level, editable and text lists rest on that. Select All
 * instead goes through the direct children of layers or of one group with find_selectable, and
 * is_empty_object descends through groups by itself.
 */
#include "document/selection.h"

#include "text/characters.h"

namespace {

// Adds where an object stands, from the top down. Of two objects, the lesser comes first in tree order, and what lies
// in an object begins with its place.
void add_place(const Document& document, std::span<const Finder::Step> way, std::vector<Nodes::Place>& places) {
    const Nodes* siblings = &document.layers;
    const Node* parent = nullptr;
    for (const Finder::Step& step : way) {
        const ClipGroup* group = parent ? std::get_if<ClipGroup>(&parent->kind) : nullptr;
        // The clip is held apart from the group's children, so it is recognised by address instead
        // of being looked up among them. Its {0, 0} sorts before them, as their first number is at
        // least 1.
        if (group && &*group->clip == step.node) {
            places.push_back({0, 0});
        } else {
            const auto found = *siblings->find(step.node, step.place);
            places.push_back({found.block + 1, found.within});  // behind the clip
        }
        parent = step.node;
        siblings = children(*parent);
    }
}

struct Selected {
    std::span<const Nodes::Place> place;
    Id id;
    bool editable;  // neither locked nor hidden

    bool operator<(const Selected& other) const { return std::ranges::lexicographical_compare(place, other.place); }
    bool holds(const Selected& other) const {
        return place.size() <= other.place.size() && std::equal(place.begin(), place.end(), other.place.begin());
    }
};

std::vector<Id> wholes_of(const Document& document, std::span<const Id> ids, bool only_editable) {
    const Finder::Ways ways = document.finder.ways_to(document.layers, ids);
    std::vector<Nodes::Place> places;
    // The spans in `all` point into this vector, so it must not reallocate while they are in use.
    // Each step adds one place, so the number of steps is enough.
    places.reserve(ways.steps().size());
    std::vector<Selected> all;
    all.reserve(ids.size());
    for (std::size_t i = 0; i != ids.size(); ++i) {
        const auto way = ways[i];
        // An id that is gone has no steps and a top-level layer has one. Objects selected inside
        // such a layer still count.
        if (way.size() < 2) continue;
        const std::size_t start = places.size();
        add_place(document, way, places);
        all.push_back({std::span(places).subspan(start), ids[i], !only_editable || !is_locked_or_hidden(way)});
    }
    if (!std::ranges::is_sorted(all, std::less())) std::ranges::sort(all, std::less());
    std::vector<Id> selection;
    selection.reserve(all.size());
    const Selected* last = nullptr;
    // Sorting puts an object right before all that it holds, so comparing with the last one taken
    // is enough. If 5, 3 and 4 are selected and 3 holds the others, the order is 3, 4, 5 and only
    // 3 stays. An equal place counts as held, which removes repeated ids.
    for (const Selected& each : all) {
        if (last && last->holds(each)) continue;
        last = &each;
        if (each.editable) selection.push_back(each.id);
    }
    return selection;
}

// Also true without any paragraphs or runs. The inner loop has no step of its own: next_character
// moves `at`.
bool is_blank(const TextObject& text) {
    for (const Paragraph& paragraph : text.paragraphs)
        for (const TextRun& run : paragraph.runs)
            for (std::size_t at = 0; at != run.text.size();)
                if (!is_white_space(next_character(run.text, at))) return false;
    return true;
}

// Closings do not count: a move and a close leave 2 - 1 = 1 element and draw nothing, while a move
// and a line leave 2.
bool draws_nothing(const PathObject& object) {
    const auto closing = std::ranges::count(object.path, Verb::close, &PathElement::verb);
    return object.appearance.items.empty() || object.path.size() - static_cast<std::size_t>(closing) < 2;
}

}  // namespace

std::vector<Id> top_level_selection(const Document& document, std::span<const Id> ids) {
    return wholes_of(document, ids, false);
}

std::vector<Id> editable_selection(const Document& document, std::span<const Id> ids) {
    return wholes_of(document, ids, true);
}

std::vector<Id> texts_in(const Document& document, std::span<const Id> ids) {
    std::vector<Id> texts;
    // Wholes never lie in one another, so no text is met twice, and their ids were just found, so
    // the lookup can be dereferenced.
    for (const Id id : top_level_selection(document, ids))
        walk_nodes({*find_node(document, id)->node}, {}, [&](const Node& node, const Transform&) {
            if (std::holds_alternative<TextObject>(node.kind)) texts.push_back(node.id);
        });
    return texts;
}

std::vector<Id> existing(const Document& document, std::span<const Id> ids) {
    const Finder::Ways ways = document.finder.ways_to(document.layers, ids);
    std::vector<Id> found;
    found.reserve(ids.size());
    for (std::size_t i = 0; i != ids.size(); ++i)
        if (!ways[i].empty()) found.push_back(ids[i]);
    return found;
}

std::vector<Id> without_clips(const Document& document, std::vector<Id> ids) {
    std::erase_if(ids, [&](Id id) {
        // A clip has a parent but no child index. Ids for which no parent is found are removed as
        // well.
        const auto parent = find_parent(document, id);
        return !parent || !parent->child_index;
    });
    return ids;
}

// Calls f(object, what leads from its holder to the page) until that is true.
static bool find_selectable(const Document& document, std::optional<Id> group, const auto& f) {
    const auto find_in = [&](const Node& holder, const Transform& world) {
        const auto is_wanted = [&](const Shared<Node>& node) {
            return node->visible && !node->locked && f(*node, world);
        };
        return children(holder) && std::ranges::any_of(*children(holder), is_wanted);
    };
    // A group that is not found falls through to the top-level layers.
    if (const auto entered = group ? find_node(document, *group) : std::nullopt)
        return find_in(*entered->node, entered->world);
    return std::ranges::any_of(document.layers, [&](const Shared<Node>& layer) {
        return is_editable_layer(*layer) && find_in(*layer, layer->transform);
    });
}

bool has_selectable(const Document& document, std::optional<Id> group) {
    return find_selectable(document, group, [](const Node&, const Transform&) { return true; });
}

std::vector<Id> selectable_ids_in_rect(
    const Document& document, const std::optional<Rect>& rect, std::optional<Id> group) {
    const auto lies_on_rect = [&](const Node& node, const Transform& parent) {
        const auto box = node_bounds(document, node, parent, Extent::geometric);
        return box && overlap(*box, *rect);
    };
    std::vector<Id> ids;
    find_selectable(document, group, [&](const Node& node, const Transform& world) {
        if (!rect || lies_on_rect(node, world)) ids.push_back(node.id);
        // False keeps the search going through all candidates, whereas has_selectable answers true
        // to stop at the first.
        return false;
    });
    return ids;
}

bool is_empty_object(const Node& node, std::vector<Id>& empty_inside) {
    if (node.locked || node.mask || !node.effects.empty()) return false;
    if (is_live_paint_group(node)) return false;  // its regions are there to be filled
    if (const PathObject* path = std::get_if<PathObject>(&node.kind)) return draws_nothing(*path);
    if (const ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) return shape->appearance.items.empty();
    if (const TextObject* text = std::get_if<TextObject>(&node.kind)) return is_blank(*text);
    const Group* group = std::get_if<Group>(&node.kind);
    if (!group) return false;
    std::vector<Id> found;
    std::size_t empty = 0;
    // `found` gathers the empty children and what nested groups report. If every child is empty it
    // is dropped, since the caller takes this group as a whole; a group without children ends
    // there too. With an empty 3, a visible 4 and a group 5 holding only an empty 6, the result is
    // 3 and 5.
    for (const Shared<Node>& child : group->children) {
        if (!is_empty_object(*child, found)) continue;
        found.push_back(child->id);
        ++empty;
    }
    if (empty == group->children.size()) return true;
    empty_inside.insert(empty_inside.end(), found.begin(), found.end());
    return false;
}
