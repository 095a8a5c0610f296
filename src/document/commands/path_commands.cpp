#include "document/commands/path_commands.h"

#include "document/bounds.h"
#include "document/commands/appearance.h"
#include "document/commands/arrange.h"
#include "document/selection.h"
#include "geometry/anchors.h"
#include "raster/color_code.h"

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

// Shapes become paths; null for all other objects.
PathObject* path_object(Node& node) {
    if (ShapeObject* shape = std::get_if<ShapeObject>(&node.kind))
        node.kind = PathObject{shape_path(shape->shape), FillRule::non_zero, std::move(shape->appearance)};
    return std::get_if<PathObject>(&node.kind);
}

}  // namespace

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

namespace {

// Where an outline starts, and where its first part ends.
std::pair<Point, Point> path_end_points(const Path& path) {
    auto subpath = split_subpaths(path).front();
    if (is_closed(subpath) && subpath.size() > 1) subpath = subpath.first(subpath.size() - 1);
    return {subpath.front().points[0], end_of(subpath.back())};
}

// Connects two open paths where their ends are nearest. Ends within the tolerance become one point between them.
AnchorPath joined(AnchorPath a, AnchorPath b, double tolerance) {
    const Point a_start = a.anchors.front().point, a_end = a.anchors.back().point;
    const Point b_start = b.anchors.front().point, b_end = b.anchors.back().point;
    const struct {
        double gap;
        bool reverse_a, reverse_b;
    } ways[] = {
        {distance(a_end, b_start), false, false},
        {distance(a_end, b_end), false, true},
        {distance(a_start, b_start), true, false},
        {distance(a_start, b_end), true, true},
    };
    const auto& best = *std::ranges::min_element(ways, {}, [](const auto& way) { return way.gap; });
    if (best.reverse_a) a = reversed(std::move(a));
    if (best.reverse_b) b = reversed(std::move(b));
    auto rest = b.anchors.begin();
    if (best.gap <= tolerance) {
        Anchor& meeting = a.anchors.back();
        const Point middle = midpoint(meeting.point, rest->point);
        meeting.out = rest->out ? std::optional(*rest->out + (middle - rest->point)) : std::nullopt;
        meeting.point = middle;
        ++rest;
    }
    a.anchors.insert(a.anchors.end(), rest, b.anchors.end());
    return a;
}

}  // namespace

std::vector<Id> join_two_paths(Document& document, std::span<const Id> ids) {
    const std::vector<Id> unchanged(ids.begin(), ids.end()), objects = top_level_selection(document, ids);
    if (objects.size() == 1) return close_selected_paths(document, ids);
    if (objects.size() != 2 || without_clips(document, objects).size() != 2) return unchanged;
    FilledPath outlines[2];
    Outline parts[2];
    std::vector<AnchorPath>::iterator open[2];
    for (int i = 0; i != 2; ++i) {
        const auto found = find_node(document, objects[i]);
        const auto own = node_local_path(*found->node);
        if (!own || own->path.empty()) return unchanged;
        outlines[i] = {transformed(found->world, own->path), own->rule};
        parts[i] = anchors_from_path(outlines[i].path);
        open[i] = std::ranges::find(parts[i], false, &AnchorPath::closed);
        if (open[i] == parts[i].end()) return unchanged;
    }
    const auto [a_start, a_end] = path_end_points(outlines[0].path);
    const auto [b_start, b_end] = path_end_points(outlines[1].path);
    const double gap = std::min(
        {distance(a_start, b_start), distance(a_start, b_end), distance(a_end, b_start), distance(a_end, b_end)});
    const auto from_page = inverse(find_node(document, objects[0])->world);
    if (!from_page) return unchanged;
    *open[0] = joined(std::move(*open[0]), std::move(*open[1]), gap + 1e-6);
    parts[1].erase(open[1]);
    std::ranges::move(parts[1], std::back_inserter(parts[0]));

    Node& lower = *find_node_mut(document, objects[0]);
    PathObject object{transformed(*from_page, path_from_anchors(parts[0])), outlines[0].rule, {}};
    if (Appearance* look = appearance(lower)) object.appearance = std::move(*look);
    lower.kind = std::move(object);
    remove_nodes(document, std::span(objects).last(1));
    return {objects[0]};
}

namespace {

// Groups have no look of their own, so what becomes of them is black.
Appearance look_of(const Node& node) {
    const Appearance* own = appearance(node);
    return own ? *own : plain_fill(Color());
}

std::vector<Piece> cut_into_pieces(CombineOp op, std::span<const FilledPath> areas, std::span<const Appearance> looks) {
    const auto color = [](const Appearance& look) {
        const Fill* fill = first_visible_fill(look);
        constexpr std::uint64_t no_color = std::uint64_t{1} << 32;
        return fill ? color_to_packed_rgba(fill->paint.sample_color()) : no_color;
    };
    switch (op) {
        case CombineOp::divide: return divide_paths(areas);
        case CombineOp::trim: return trim_paths(areas);
        case CombineOp::crop: return crop_paths(areas);
        case CombineOp::outline: return outline_paths(areas);
        default: break;
    }
    std::vector<std::uint64_t> colors(looks.size());
    std::ranges::transform(looks, colors.begin(), color);
    return merge_paths(areas, colors);
}

// The edges that Outline leaves are lines in the color of their shape.
Appearance outline_look(const Appearance& look) {
    const Fill* fill = first_visible_fill(look);
    return plain_stroke(fill ? fill->paint.sample_color() : Color());
}

}  // namespace

std::vector<Id> combine_selection(Document& document, std::span<const Id> ids, CombineOp op) {
    const std::vector<Id> unchanged(ids.begin(), ids.end());
    std::vector<Id> objects;
    std::vector<FilledPath> areas;
    std::vector<Appearance> looks;
    for (const Id id : without_clips(document, editable_selection(document, ids)))
        if (auto area = node_world_area(document, id)) {
            objects.push_back(id);
            areas.push_back(std::move(*area));
            looks.push_back(look_of(*find_node(document, id)->node));
        }
    if (areas.size() < 2 || areas.size() > most_combined_shapes) return unchanged;
    const auto place = insertion_point_after(document, objects.back());
    if (!place) return unchanged;

    if (op <= CombineOp::exclude) {
        const auto outline = try_boolean_paths(op, areas);
        if (!outline || outline->empty()) return unchanged;
        const std::size_t source = op == CombineOp::minus_front ? 0 : areas.size() - 1;
        std::string name = find_node(document, objects[source])->node->name;
        const Id id = replace_with_node(
            document, *place, objects,
            PathObject{transformed(place->parent_inverse, *outline), FillRule::non_zero, std::move(looks[source])});
        find_node_mut(document, id)->name = std::move(name);
        return {id};
    }
    Group group;
    for (Piece& piece : cut_into_pieces(op, areas, looks)) {
        transform(piece.path, place->parent_inverse);
        const Appearance& look = looks[piece.source];
        Node node;
        node.id = document.next_id++;
        node.kind =
            PathObject{std::move(piece.path), FillRule::non_zero, op == CombineOp::outline ? outline_look(look) : look};
        group.children.push_back(std::move(node));
    }
    if (group.children.empty()) return unchanged;
    return {replace_with_node(document, *place, objects, std::move(group))};
}
