/*
 * Cuts areas that lie on each other down to what shows of them. The constructor turns each area
 * and its look into a layer: how far outlines reach, which lower areas it hides, whether it has to
 * stay whole and what it merges with. From these layers, seen_pieces sorts the areas into groups
 * that can be cut in one go and cuts each group with whatever hides it. Where some area stays
 * whole, find_seen first drops those that are covered entirely.
 */
#include "document/commands/pile.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "base/overloaded.h"
#include "document/area.h"
#include "document/paints.h"
#include "geometry/path_bounds.h"
#include "geometry/stroke_outline.h"
#include "raster/color_code.h"

namespace {

// Visibility isn't compared, as the caller passes visible items only. Solid fills go through
// same_color, while gradients, patterns and strokes must be equal in everything.
bool look_alike(const PaintItem& item, const PaintItem& other) {
    const Fill *fill = std::get_if<Fill>(&item), *other_fill = std::get_if<Fill>(&other);
    const Solid* color = fill ? std::get_if<Solid>(&fill->paint) : nullptr;
    const Solid* other_color = other_fill ? std::get_if<Solid>(&other_fill->paint) : nullptr;
    if (!color || !other_color) return item == other;
    return same_color(color->color, other_color->color) && fill->opacity == other_fill->opacity &&
           fill->blend == other_fill->blend;
}
// Whether the looks of one area can take the place of the other's.
bool look_alike(const Node& a, const Node& b) {
    if (a.opacity != b.opacity || a.blend != b.blend || a.effects != b.effects || a.mask != b.mask) return false;
    const auto seen_items = [](const Node& node) {
        return appearance(node)->items | std::views::filter([](const PaintItem& item) {
                   return std::visit([](const auto& each) { return each.visible; }, item);
               });
    };
    const auto alike = [](const PaintItem& item, const PaintItem& other) { return look_alike(item, other); };
    return std::ranges::equal(seen_items(a), seen_items(b), alike);
}

// One stop or point with an alpha below 1 is enough to let something through. A pattern counts as
// see-through whatever it holds.
bool is_opaque(const Paint& paint) {
    const auto is_solid = [](const auto& part) { return part.color.a >= 1; };
    return std::visit(
        overloaded{
            is_solid,
            [&](const Gradient& fade) { return std::ranges::all_of(fade.stops, is_solid); },
            [&](const FreeformGradient& fade) { return std::ranges::all_of(fade.points, is_solid); },
            [](const PatternPaint&) { return false; },
        },
        paint);
}

}  // namespace

bool hides_all(const Node& look) {
    const auto has_soft_edge = [](const Effect& effect) {
        return effect.on() &&
               (std::holds_alternative<BlurEffect>(effect) || std::holds_alternative<FeatherEffect>(effect));
    };
    if (look.opacity < 1 || look.blend != BlendMode::normal || (look.mask && !mask_window(look))) return false;
    if (std::ranges::any_of(look.effects, has_soft_edge)) return false;
    if (!first_visible_fill(*appearance(look))) return true;  // rings, among nothing but rings
    return std::ranges::any_of(appearance(look)->items, [](const PaintItem& item) {
        const Fill* fill = std::get_if<Fill>(&item);
        return fill && fill->visible && fill->opacity >= 1 && fill->blend == BlendMode::normal &&
               is_opaque(fill->paint);
    });
}

namespace {

struct Edge {
    double inside = 0, outside = 0;
};
// Every visible stroke counts inwards, even a faint one, because a cut through it would show.
// Outwards, only a solid one without dashes or changes of width counts, as it has to cover what is
// below. A centered stroke with a reach of 3 gives 3 on both sides if it hides; aligned inside, it
// gives 6 inwards and nothing outwards.
Edge edge_of(const Node& look) {
    Edge edge;
    for (const PaintItem& item : appearance(look)->items) {
        const Stroke* stroke = std::get_if<Stroke>(&item);
        if (!stroke || !stroke->visible) continue;
        const double reach = stroke_reach(*stroke);
        const bool hides = stroke->opacity >= 1 && stroke->blend == BlendMode::normal && is_opaque(stroke->paint) &&
                           stroke->dashes.empty() && !changes_width(*stroke);
        switch (stroke->align) {
            case StrokeAlign::inside: edge.inside = std::max(edge.inside, 2 * reach); break;
            case StrokeAlign::center: edge.inside = std::max(edge.inside, reach); [[fallthrough]];
            case StrokeAlign::outside:
                if (hides) edge.outside = std::max(edge.outside, reach);
        }
    }
    return edge;
}

}  // namespace

// Looks and first_hidden are read here only and need an entry for each area. The areas are kept as
// a span, so they must outlive the pile.
Pile::Pile(std::span<const FilledPath> areas, std::span<const Node> looks, std::span<const std::size_t> first_hidden,
           bool merges)
    : areas_(areas) {
    for (std::size_t i = 0; i != areas.size(); ++i) {
        const Edge edge = edge_of(looks[i]);
        const Rect room = grown(bounds(areas[i].path), std::max(edge.inside, edge.outside));
        layers_.push_back({room, edge.inside, edge.outside, first_hidden[i]});
    }
    // Needs a second pass, since a layer is compared with all those above it. Going upwards
    // matters, too: lowest_alike relies on the finished keys of lower layers.
    for (std::size_t i = 0; i != layers_.size(); ++i) {
        Layer& layer = layers_[i];
        // An outline that reaches 3 into its area, below one that hides only 2 around itself,
        // would show a new line along the cut, so the lower area stays whole. With 4 around it,
        // the cut is covered.
        const auto leaves_whole = [&](const Layer& top) {
            return top.first_hidden <= i && !hides_cut(top, layer.edge_inside) && overlap(top.room, layer.room);
        };
        layer.stays_below =
            layer.edge_inside > 0 && std::ranges::any_of(layers_ | std::views::drop(i + 1), leaves_whole);
        layer.key = merges && !layer.stays_below ? lowest_alike(i, looks) : i;
    }
}

// What merges with something below an area that stays whole would vanish there.
std::size_t Pile::lowest_alike(std::size_t i, std::span<const Node> looks) const {
    const auto is_on = [&](const Layer& below) { return below.stays_below && overlap(below.room, layers_[i].room); };
    std::size_t lowest = i;
    while (lowest != 0 && !is_on(layers_[lowest - 1])) --lowest;
    // Only an area that is its own key can be a target, so that all that merge share one number.
    // With looks A, B, A, the third gets key 0, unless an area that stays whole lies between and
    // overlaps it. Without a match, the search ends at i itself.
    while (lowest != i &&
           (layers_[lowest].key != lowest || layers_[lowest].stays_below || !look_alike(looks[lowest], looks[i])))
        ++lowest;
    return lowest;
}

// Whether anything shows of each area or its outline.
std::vector<bool> Pile::find_seen() const {
    std::vector<bool> seen(areas_.size());
    std::vector<std::size_t> sources;
    std::vector<FilledPath> shapes;
    for (std::size_t i = 0; i != areas_.size(); ++i) {
        seen[i] = layers_[i].first_hidden != 0;
        if (seen[i]) continue;
        const double edge = layers_[i].edge_outside;
        sources.push_back(i);
        // Grown by the outline, an area covers more but also shows more: one whose fill is covered
        // still counts as seen if its outline sticks out.
        shapes.push_back(
            edge > 0 ? FilledPath{offset_path(areas_[i].path, areas_[i].rule, edge, StrokeJoin::miter, 4)} : areas_[i]);
    }
    for (const Piece& piece : trim_paths(shapes)) seen[sources[piece.source]] = true;
    return seen;
}

std::vector<Piece> Pile::seen_pieces() const {
    // Those that hide each other, and where others are cut, are cut together. Any other one, or all that merge, is cut
    // by itself.
    struct Kind {
        double edge_inside;
        std::size_t first_hidden, key;
        auto operator<=>(const Kind&) const = default;
    };
    constexpr std::size_t any = SIZE_MAX;
    std::map<Kind, std::vector<std::size_t>> cut_alike;
    const bool has_whole = std::ranges::any_of(layers_, &Layer::stays_below);
    const std::vector<bool> seen = has_whole ? find_seen() : std::vector<bool>(areas_.size(), true);
    for (std::size_t i = 0; i != areas_.size(); ++i) {
        const Layer& layer = layers_[i];
        // Areas of one such group have the same first_hidden, none above its own number, so each
        // hides all members below it and also covers the cuts it makes in them.
        const bool together = layer.first_hidden <= i && hides_cut(layer, layer.edge_inside);
        if (seen[i])
            cut_alike[{layer.edge_inside, together ? layer.first_hidden : any, together ? any : layer.key}].push_back(
                i);
    }
    std::vector<Piece> pieces;
    for (const auto& [kind, own] : cut_alike) {
        const auto is_own = [&](std::size_t i) { return std::ranges::binary_search(own, i); };
        // What hides the lowest member hides the others below it as well. One with first_hidden 2
        // takes no part in a group that starts at 1.
        const auto cuts_own = [&](const Layer& top) {
            return top.first_hidden <= own.front() && hides_cut(top, kind.edge_inside) &&
                   std::ranges::any_of(own, [&](std::size_t i) { return overlap(top.room, layers_[i].room); });
        };
        std::vector<std::size_t> sources;
        std::vector<FilledPath> areas;
        std::vector<std::uint64_t> keys;
        // Areas below the first member can't take anything from the group. Those left out as
        // unseen can still cut here.
        for (std::size_t i = own.front(); i != areas_.size(); ++i) {
            if (!is_own(i) && !cuts_own(layers_[i])) continue;
            sources.push_back(i);
            areas.push_back(areas_[i]);
            // Adding the number of areas gives keys beyond all real ones, so that what only cuts
            // never merges with a member.
            keys.push_back(is_own(i) ? layers_[i].key : areas_.size() + i);  // others only cut
        }
        // The source of a piece is at first a position in the lists of this round. Pieces of areas
        // that only cut are dropped, as their own group yields them.
        for (Piece& piece : merge_paths(areas, keys)) {
            piece.source = sources[piece.source];
            if (is_own(piece.source)) pieces.push_back(std::move(piece));
        }
    }
    // Pieces come group by group, not from the lowest to the topmost; their source tells which
    // area each belongs to.
    return pieces;
}
