#include "editor/commands/envelope.h"

#include <functional>
#include <unordered_set>

#include "document/area.h"
#include "document/commands/arrange.h"
#include "document/commands/transform.h"
#include "document/effects/effects.h"
#include "document/selection.h"
#include "editor/actions.h"
#include "editor/commands/needs.h"
#include "effects/bend.h"

// An outline with its look, seen from elsewhere.
static EnvelopeEffect seen_from(const Transform& there, const FilledPath& outline, const Appearance& look) {
    return {.shape = transformed(there, outline.path), .look = transformed(there, look)};
}

std::optional<Tr> why_not_bent(const Document& drawing, const Node& node) {
    bool has_text = false, has_picture = false;
    std::unordered_set<Id> symbols;
    const std::function<void(const Node&)> look = [&](const Node& each) {
        has_text |= std::holds_alternative<TextObject>(each.kind);
        has_picture |= std::holds_alternative<ImageObject>(each.kind);
        const Instance* instance = std::get_if<Instance>(&each.kind);
        const Symbol* symbol =
            instance && symbols.insert(instance->symbol).second ? find_symbol(drawing, instance->symbol) : nullptr;
        if (symbol)
            for (const Shared<Node>& child : symbol->children) visit_all(*child, look);
    };
    visit_all(node, look);
    if (has_text) return tr("Turn the text into shapes first.");
    return has_picture ? std::optional(tr("Pictures can't be bent.")) : std::nullopt;
}

Result<void> bend_into_top_shape(Edit& e) {
    const auto refused = [] { return fail(tr("Select the art and, on top of it, the shape to bend it into.")); };
    std::vector<Id> art = top_level_selection(e.drawing(), e.selection);
    if (art.size() < 2) return refused();
    const Id top = art.back();
    const Found shape = *find_node(e.drawing(), top);
    for (const Id id : art)
        if (const auto reason = why_not_bent(e.drawing(), *find_node(e.drawing(), id)->node)) return fail(*reason);
    const auto outline = node_local_path(*shape.node);
    const Appearance* look = appearance(*shape.node);
    if (!outline || !look) return refused();
    const Transform to_page = shape.world;
    const Appearance kept = *look;

    art.pop_back();
    std::erase_if(art, [&](Id id) { return !can_be_bent(*find_node(e.drawing(), id)->node); });
    if (art.empty()) return refused();
    art = group_selection(e.drawing(), art);
    const auto from_page = art.size() == 1 ? inverse(find_node(e.drawing(), art[0])->world) : std::nullopt;
    if (!from_page) return refused();
    EnvelopeEffect bend = seen_from(*from_page * to_page, *outline, kept);
    if (!envelope({0, 0, 1, 1}, bend.shape)) return refused();
    insert_effect(find_node_mut(e.drawing(), art[0])->effects, bend);
    remove_nodes(e.drawing(), {&top, 1});
    e.selection = art;
    return {};
}

static bool is_bend(const Effect& effect) { return std::holds_alternative<EnvelopeEffect>(effect); }
static bool is_bent(const Node& node) { return std::ranges::any_of(node.effects, is_bend); }

void release_bent_shape(Edit& e) {
    std::vector<Id> released;
    for (const Id id : e.selection) {
        const auto found = find_node(e.drawing(), id);
        if (!found) continue;
        const auto bend = std::ranges::find_if(found->node->effects, is_bend);
        if (bend == found->node->effects.end()) continue;
        const auto& [shape, look, unused] = std::get<EnvelopeEffect>(*bend);
        EnvelopeEffect placed = seen_from(found->world, {shape}, look);
        Node path{.id = e.drawing().next_id};
        path.kind = PathObject{std::move(placed.shape), FillRule::non_zero, std::move(placed.look)};
        const Id layer = e.drawing().finder.way_to(e.drawing().layers, id).front().node->id;
        // Without a layer that takes the shape, it would be lost.
        const auto added = add_to_editable_layer(e.drawing(), layer, std::move(path));
        if (!added) continue;
        e.drawing().next_id = std::max(e.drawing().next_id, *added + 1);
        std::erase_if(find_node_mut(e.drawing(), id)->effects, is_bend);
        released.insert(released.end(), {id, *added});
    }
    if (!released.empty()) e.selection = std::move(released);
}

std::span<const Action> envelope_actions() {
    static constexpr Action rows[] = {
        {"vector::EnvelopeTop",
         tr("Bend into Top Shape"),
         {},
         {"Envelope Distort, Make with Top Object"},
         edits<bend_into_top_shape>,
         has_document},
        {"vector::EnvelopeRelease",
         tr("Release Bent Shape"),
         {},
         {"Release Envelope"},
         edits<release_bent_shape>,
         selects<is_bent>},
    };
    return rows;
}
