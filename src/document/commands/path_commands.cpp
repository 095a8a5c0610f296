#include "document/commands/path_commands.h"

#include <numeric>

#include "document/bounds.h"
#include "document/commands/appearance.h"
#include "document/commands/arrange.h"
#include "document/commands/pieces.h"
#include "document/commands/transform.h"
#include "document/effects/effects.h"
#include "document/selection.h"
#include "geometry/anchors.h"
#include "geometry/stroke_outline.h"
#include "geometry/width_profile.h"

namespace {

// Nearer ends than this become one point when a path is closed.
constexpr double closing_distance = 0.01;

void close(AnchorPath& path) {
    if (path.closed || path.anchors.size() < 2) return;
    path.closed = true;
    Anchor& first = path.anchors.front();
    const Anchor& last = path.anchors.back();
    if (distance(first.point, last.point) > closing_distance) return;
    first.in = last.in;
    path.anchors.pop_back();
}

}  // namespace

PathObject* path_object(Node& node) {
    if (ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) {
        Path path = shape_path(shape->shape);
        // An ellipse ends where it starts, without closing. As a path it must not be taken for a line.
        if (std::holds_alternative<EllipseShape>(shape->shape) && !is_closed(path)) path.push_back(close_path());
        node.kind = PathObject{std::move(path), FillRule::non_zero, std::move(shape->appearance)};
    }
    return std::get_if<PathObject>(&node.kind);
}

Outline editable_outline(const Node& node) {
    Outline outline;
    if (const ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) {
        outline = anchors_from_path(shape_path(shape->shape));
        // An ellipse ends where it starts, without closing. Whoever drags that point must not tear it open.
        if (std::holds_alternative<EllipseShape>(shape->shape))
            for (AnchorPath& subpath : outline) close(subpath);
    }
    if (const PathObject* object = std::get_if<PathObject>(&node.kind)) outline = anchors_from_path(object->path);
    // Paths give a corner beside a curve a handle without length, which nobody could take hold of.
    for (AnchorPath& subpath : outline)
        for (Anchor& anchor : subpath.anchors)
            for (std::optional<Point>* handle : {&anchor.in, &anchor.out})
                if (*handle && distance(**handle, anchor.point) < 1e-9) handle->reset();
    return outline;
}

Outline outline_on_page(const Document& document, Id id) {
    const auto found = find_node(document, id);
    Outline outline = found ? editable_outline(*found->node) : Outline();
    for (AnchorPath& subpath : outline) transform(subpath, found->world);
    return outline;
}

void edit_outline(Node& node, const std::function<void(Outline&)>& change) {
    const Outline before = editable_outline(node);
    Outline outline = before;
    change(outline);
    if (outline != before) path_object(node)->path = path_from_anchors(outline);
}

void remove_points(Outline& outline, std::vector<AnchorRef> points) {
    outline = anchors_from_path(remove_anchors(path_from_anchors(outline), std::move(points)));
}

std::vector<Id> split_node(Document& document, Id id, std::vector<Path> pieces) {
    if (without_clips(document, {id}).empty()) return {id};
    const Node& whole = *find_node(document, id)->node;
    const Appearance* look = appearance(whole);
    std::vector<Shared<Node>> nodes;
    for (Path& path : pieces) {
        Node piece = copy_with_new_ids(document, whole);
        piece.name.clear();
        piece.note.clear();
        piece.kind = PathObject{std::move(path), FillRule::non_zero, look ? *look : Appearance()};
        nodes.push_back(std::move(piece));
    }
    return replace_node(document, id, std::move(nodes));
}

bool changes_along_line(const Node& node) {
    const Appearance* look = appearance(node);
    const auto changes = [](const PaintItem& item) {
        const Stroke* stroke = std::get_if<Stroke>(&item);
        return stroke &&
               (changes_width(*stroke) || !stroke->dashes.empty() || stroke->start_arrow || stroke->end_arrow);
    };
    return (look && std::ranges::any_of(look->items, changes)) ||
           std::ranges::any_of(node.effects, [](const Effect& effect) {
               const BrushEffect* brush = std::get_if<BrushEffect>(&effect);
               return brush && brush->style == BrushStyle::stretch;
           });
}

// Dashes begin anew where a closed line does, so that on a piece which runs on over that place only those on one side
// of it can stay: the longer one.
static double dash_shift(const Node& piece, double from, double to) {
    const double whole = arc_length(node_local_path(piece)->path, 1e-3) / (to - from);
    return (to - 1 > 1 - from ? from - 1 : from) * whole;
}

void keep_strokes(Node& piece, bool was_closed, double from, double to) {
    Appearance* look = from == 0 && to == 1 ? nullptr : appearance(piece);
    if (!look) return;
    for (PaintItem& item : look->items) {
        Stroke* stroke = std::get_if<Stroke>(&item);
        if (!stroke) continue;
        if (changes_width(*stroke)) stroke->profile = part_of(*stroke->profile, was_closed, from, to);
        const double pattern = std::accumulate(stroke->dashes.begin(), stroke->dashes.end(), 0.0);
        // An odd number of lengths takes two turns, with dashes and gaps swapped in the second.
        if (pattern > 0)
            stroke->dash_offset = std::fmod(stroke->dash_offset + dash_shift(piece, from, to), 2 * pattern);
        if (was_closed || from > 0) stroke->start_arrow.reset();
        if (was_closed || to < 1) stroke->end_arrow.reset();
    }
}

std::vector<Id> close_selected_paths(Document& document, std::span<const Id> ids) {
    for (Node* node : edit_nodes(document, top_level_selection(document, ids))) {
        PathObject* object = path_object(*node);
        if (!object) continue;
        Outline outline = anchors_from_path(object->path);
        for (AnchorPath& subpath : outline) close(subpath);
        if (Path closed = path_from_anchors(outline); !closed.empty()) object->path = std::move(closed);
    }
    return {ids.begin(), ids.end()};
}

// Connects the end of one open path to the start of another. They may meet in one point between both.
static AnchorPath connected(AnchorPath a, const AnchorPath& b, bool meet) {
    auto rest = b.anchors.begin();
    if (meet) {
        Anchor& meeting = a.anchors.back();
        const Point middle = midpoint(meeting.point, rest->point);
        meeting.out = rest->out ? std::optional(*rest->out + (middle - rest->point)) : std::nullopt;
        meeting.point = middle;
        ++rest;
    }
    a.anchors.insert(a.anchors.end(), rest, b.anchors.end());
    return a;
}

std::vector<Id> connect_ends(Document& document, PathEnd a, PathEnd b, bool meet) {
    const std::vector<Id> objects = top_level_selection(document, std::vector{a.node, b.node});
    const auto from_page = inverse(find_node(document, objects[0])->world);
    if (!from_page || without_clips(document, objects).size() != objects.size()) return {a.node, b.node};
    if (a.node != objects[0]) std::swap(a, b);

    Outline parts = outline_on_page(document, a.node);
    if (a.node == b.node && a.subpath == b.subpath) {
        close(parts[a.subpath]);
    } else {
        Outline others = a.node == b.node ? Outline() : outline_on_page(document, b.node);
        Outline& of_b = a.node == b.node ? parts : others;
        AnchorPath &first = parts[a.subpath], &second = of_b[b.subpath];
        first = connected(a.last ? first : reversed(first), b.last ? reversed(second) : second, meet);
        of_b.erase(of_b.begin() + b.subpath);
        std::ranges::move(others, std::back_inserter(parts));
    }
    for (AnchorPath& part : parts) transform(part, *from_page);
    edit_outline(*find_node_mut(document, a.node), [&](Outline& outline) { outline = std::move(parts); });
    remove_nodes(document, std::span(objects).subspan(1));
    return {a.node};
}

std::vector<Id> join_two_paths(Document& document, std::span<const Id> ids) {
    const std::vector<Id> unchanged(ids.begin(), ids.end()), objects = top_level_selection(document, ids);
    if (objects.size() == 1) return close_selected_paths(document, ids);
    if (objects.size() != 2) return unchanged;
    const Outline outlines[] = {outline_on_page(document, objects[0]), outline_on_page(document, objects[1])};

    struct Way {
        double gap = std::numeric_limits<double>::infinity();
        bool from_end = true, to_end = false;
    };
    const auto nearest = [](const AnchorPath& a, const AnchorPath& b) {
        const auto end = [](const AnchorPath& path, bool last) {
            return (last ? path.anchors.back() : path.anchors.front()).point;
        };
        Way best;
        for (const bool from_end : {true, false})
            for (const bool to_end : {false, true})
                if (const double gap = distance(end(a, from_end), end(b, to_end)); gap < best.gap)
                    best = {gap, from_end, to_end};
        return best;
    };
    std::size_t open[2];
    for (int i = 0; i != 2; ++i) {
        open[i] = std::ranges::find(outlines[i], false, &AnchorPath::closed) - outlines[i].begin();
        if (open[i] == outlines[i].size()) return unchanged;
    }
    const Way way = nearest(outlines[0][open[0]], outlines[1][open[1]]);
    const bool meet = way.gap <= nearest(outlines[0][0], outlines[1][0]).gap + 1e-6;
    return connect_ends(document, {objects[0], open[0], way.from_end}, {objects[1], open[1], way.to_end}, meet);
}

namespace {

// Groups have no look of their own, so what becomes of them is black.
Appearance look_of(const Node& node) {
    const Appearance* own = appearance(node);
    return own ? *own : plain_fill(Color());
}

}  // namespace

std::vector<Effect> lasting_effects(const Node& node, const Transform& to) {
    std::vector<Effect> effects = node.effects;
    std::erase_if(effects, [offered = offered_effects()](const Effect& effect) {
        return std::ranges::find(offered, effect.index()) == offered.end();
    });
    for (Effect& effect : effects) scale_lengths(effect, std::sqrt(std::abs(to.determinant())));
    return effects;
}

void blend_like(Node& made, const Node& object, const Transform& to) {
    made.opacity = object.opacity;
    made.blend = object.blend;
    made.effects = lasting_effects(object, to);
}

std::vector<Id> combine_selection(Document& document, std::span<const Id> ids, CombineOp op) {
    if (op > CombineOp::exclude) return split_selection(document, ids, op);
    const std::vector<Id> unchanged(ids.begin(), ids.end());
    std::vector<Id> objects;
    std::vector<FilledPath> areas;
    std::vector<Appearance> looks;
    for (const Id id : without_clips(document, editable_selection(document, ids)))
        if (auto area = node_world_area(document, id)) {
            objects.push_back(id);
            areas.push_back(std::move(*area));
            const Found object = *find_node(document, id);
            looks.push_back(transformed(object.world, look_of(*object.node)));
        }
    if (areas.size() < 2 || areas.size() > most_combined_shapes) return unchanged;
    const auto place = insertion_point_after(document, objects.back());
    if (!place) return unchanged;

    const auto outline = try_boolean_paths(op, areas);
    if (!outline || outline->empty()) return unchanged;
    const std::size_t source = op == CombineOp::minus_front ? 0 : areas.size() - 1;
    const Found object = *find_node(document, objects[source]);
    const Node like = *object.node;
    const Transform to_place = place->parent_inverse * object.world;
    const Id id = replace_with_node(
        document, *place, objects,
        PathObject{transformed(place->parent_inverse, *outline), FillRule::non_zero,
                   transformed(place->parent_inverse, std::move(looks[source]))});
    Node& made = *find_node_mut(document, id);
    made.name = like.name;
    blend_like(made, like, to_place);
    return {id};
}
