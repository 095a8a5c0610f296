#include "document/selection.h"

#include "document/effects/effects.h"
#include "text/characters.h"

namespace {

// Where an object stands, from the top down. Of two objects, the lesser comes first in tree order, and what lies in an
// object begins with its place.
using TreePlace = std::vector<Nodes::Place>;

TreePlace place_of(const Document& document, std::span<const Finder::Step> way) {
    TreePlace place;
    const Nodes* siblings = &document.layers;
    const Node* parent = nullptr;
    for (const Finder::Step& step : way) {
        const ClipGroup* group = parent ? std::get_if<ClipGroup>(&parent->kind) : nullptr;
        if (group && &*group->clip == step.node) {
            place.push_back({0, 0});
        } else {
            const auto found = *siblings->find(step.node, step.place);
            place.push_back({found.block + 1, found.within});  // behind the clip
        }
        parent = step.node;
        siblings = children(*parent);
    }
    return place;
}

bool is_blank(const TextObject& text) {
    for (const Paragraph& paragraph : text.paragraphs)
        for (const TextRun& run : paragraph.runs)
            for (std::size_t at = 0; at != run.text.size();)
                if (!is_white_space(next_character(run.text, at))) return false;
    return true;
}

bool draws_nothing(const PathObject& object) {
    const auto closing = std::ranges::count(object.path, Verb::close, &PathElement::verb);
    return object.appearance.items.empty() || object.path.size() - static_cast<std::size_t>(closing) < 2;
}

}  // namespace

std::vector<Id> top_level_selection(const Document& document, std::span<const Id> ids) {
    std::vector<std::pair<TreePlace, Id>> placed;
    for (const Id id : ids) {
        const auto way = document.finder.way_to(document.layers, id);
        if (way.size() > 1) placed.emplace_back(place_of(document, way), id);
    }
    std::ranges::sort(placed);
    std::vector<Id> selection;
    const TreePlace* last = nullptr;
    for (const auto& [place, id] : placed) {
        if (last && last->size() <= place.size() && std::equal(last->begin(), last->end(), place.begin())) continue;
        last = &place;
        selection.push_back(id);
    }
    return selection;
}

std::vector<Id> editable_selection(const Document& document, std::span<const Id> ids) {
    std::vector<Id> selection = top_level_selection(document, ids);
    std::erase_if(selection, [&](Id id) { return is_locked_or_hidden(document, id); });
    return selection;
}

std::vector<Id> without_clips(const Document& document, std::vector<Id> ids) {
    std::erase_if(ids, [&](Id id) {
        const auto parent = find_parent(document, id);
        return !parent || !parent->child_index;
    });
    return ids;
}

std::vector<Id> selectable_ids_in_rect(const Document& document, const std::optional<Rect>& rect) {
    const auto lies_on_rect = [&](const Node& node, const Transform& parent) {
        const auto box = node_bounds(document, node, parent, Extent::geometric);
        return box && overlap(*box, *rect);
    };
    std::vector<Id> ids;
    for (const Shared<Node>& layer : document.layers) {
        if (!is_editable_layer(*layer) || !children(*layer)) continue;
        for (const Shared<Node>& node : *children(*layer))
            if (node->visible && !node->locked && (!rect || lies_on_rect(*node, layer->transform)))
                ids.push_back(node->id);
    }
    return ids;
}

bool is_empty_object(const Node& node, std::vector<Id>& empty_inside) {
    if (node.locked || node.mask || !node.effects.empty()) return false;
    if (const PathObject* path = std::get_if<PathObject>(&node.kind)) return draws_nothing(*path);
    if (const ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) return shape->appearance.items.empty();
    if (const TextObject* text = std::get_if<TextObject>(&node.kind)) return is_blank(*text);
    const Group* group = std::get_if<Group>(&node.kind);
    if (!group) return false;
    std::vector<Id> found;
    std::size_t empty = 0;
    for (const Shared<Node>& child : group->children) {
        if (!is_empty_object(*child, found)) continue;
        found.push_back(child->id);
        ++empty;
    }
    if (empty == group->children.size()) return true;
    empty_inside.insert(empty_inside.end(), found.begin(), found.end());
    return false;
}
