// Effects that show an object several times.
#include "document/copies.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "document/bounds.h"
#include "document/commands/appearance.h"
#include "document/paints.h"
#include "document/text/outline_text.h"
#include "effects/apply.h"
#include "effects/drawing_time.h"
#include "geometry/curve.h"
#include "geometry/path_bounds.h"
#include "geometry/stroke_outline.h"

namespace {

std::uint64_t count_nodes(const Node& node) {
    std::uint64_t count = 1;
    if (const Nodes* held = children(node))
        for (const Shared<Node>& inner : *held) count += count_nodes(*inner);
    return count;
}

// What the group around all copies has, they do not have again.
Node copy_of(Node object, const Transform& place) {
    object.transform = place;
    object.opacity = 1;
    object.blend = BlendMode::normal;
    object.mask.reset();
    return object;
}

// The first place is the object's own.
void show_at(const std::vector<Transform>& places, EffectWork& work, ExpandContext& context) {
    const std::uint64_t copies = take_copies(places.size() - 1, work.object, work.object.id, context);
    const Node copy = copy_of(work.object, places[0]);
    Nodes shown{copy};
    for (std::uint64_t i = 1; i <= copies; ++i) {
        Node another = copy;
        another.transform = places[i];
        another.id = ++context.last_id;
        shown.push_back(std::move(another));
    }
    work.object.kind = Group{std::move(shown)};
}

// The sides of a solid: its own color, with less light.
Color shaded(const Color& color, double shade) {
    const auto byte = [](double part) { return std::round(std::clamp(part, 0.0, 1.0) * 255); };
    const auto darker = [&](float part) {
        return static_cast<float>(std::round(byte(part) * (1 - shade / 100)) / 255);
    };
    return {darker(color.r), darker(color.g), darker(color.b), static_cast<float>(byte(color.a) / 255)};
}

// Also of all that a group holds; masks keep their light.
void shade_paints(Node& node, double shade) {
    visit_paints(node, [=](Paint& paint) { paint = Solid{shaded(paint.sample_color(), shade)}; });
    if (Nodes* held = children(node)) held->edit_each([=](Node& child) { shade_paints(child, shade); });
}

// Its pieces that don't turn back from a direction.
std::vector<Segment> cut_at_turns(const Segment& segment, Point direction) {
    if (segment.is_line()) return {segment};
    const Segment curve = as_cubic(segment);
    const auto side = [&](int i) { return cross(direction, curve.points[i + 1] - curve.points[i]); };
    const double sides[] = {side(0), side(1), side(2)};
    std::vector<Segment> pieces;
    double from = 0;
    for (const double turn : BernsteinRoots<2>(sides, 1e-9))
        pieces.push_back(piece(curve, std::exchange(from, turn), turn));
    pieces.push_back(piece(curve, from, 1));
    return pieces;
}

// All that a clean outline passes over on a straight way. Each piece of it leaves an area with two straight sides, and
// the rest lies where the way ends. All of them run around their areas in the same direction, so that none cuts into
// another.
Path swept(const Path& area, Point by) {
    const auto clockwise = [](Path path) { return signed_area(path) < 0 ? reversed(path) : path; };
    Path end, sides;
    for (const auto subpath : split_subpaths(area)) {
        end.push_back(move_to(end_of(subpath.front())));
        for_each_segment(subpath, [&](const Segment& segment) {
            for (const Segment& part : cut_at_turns(segment, by)) {
                end.push_back(element_of(part));
                const Path way_back = transformed(translation(by), Path{element_of(reversed(part))});
                const Path side = clockwise({move_to(part.start()), element_of(part), line_to(part.end() + by),
                                             way_back.front(), close_path()});
                sides.insert(sides.end(), side.begin(), side.end());
            }
        });
        end.push_back(close_path());
    }
    Path all = transformed(translation(by), clockwise(std::move(end)));
    all.insert(all.end(), sides.begin(), sides.end());
    return all;
}

}  // namespace

std::uint64_t copies_in_time(std::uint64_t wanted, Node object, ExpandContext& context) {
    object.transform = {};
    const double on_page = context.scale / context.options.scale;  // where zooming changes nothing
    std::int64_t left = context.drawing_time_left;
    take_drawing_time(context.source, std::move(object), on_page, left);
    const std::int64_t time = context.drawing_time_left - left;
    const auto given = std::min(wanted, static_cast<std::uint64_t>(context.drawing_time_left / time));
    context.drawing_time_left -= static_cast<std::int64_t>(given) * time;
    return given;
}

std::uint64_t take_copies(std::uint64_t wanted, const Node& object, Id owner, ExpandContext& context) {
    const std::uint64_t cost = count_nodes(object);
    const std::uint64_t given = copies_in_time(std::min(wanted, context.copies_left / cost), object, context);
    context.copies_left -= given * cost;
    if (given < wanted && std::ranges::find(context.cut, owner) == context.cut.end()) context.cut.push_back(owner);
    return given;
}

void apply(const TransformEffect& effect, EffectWork& work, ExpandContext& context) {
    if (const auto box = own_bounds(context.source, work.object)) show_at(copy_places(effect, *box), work, context);
}

void apply(const RepeatEffect& effect, EffectWork& work, ExpandContext& context) {
    const auto box = own_bounds(context.source, work.object);
    if (!box) return;
    const std::vector<Transform> places = copy_places(effect, *box);
    const bool is_cut = effect.mode == RepeatMode::grid && std::uint64_t{effect.count} * effect.rows > places.size();
    if (is_cut) context.cut.push_back(work.object.id);
    show_at(places, work, context);
}

// Whether an object consists of shapes in one color, so that it doesn't matter which of their sides lies on top.
static bool has_one_color(const Node& node, std::optional<Color>& color) {
    if (const Group* group = std::get_if<Group>(&node.kind))
        return std::ranges::all_of(group->children, [&](const Shared<Node>& child) {
            const bool is_plain =
                child->opacity == 1 && child->blend == BlendMode::normal && !child->mask && child->effects.empty();
            return !child->visible || (is_plain && has_one_color(*child, color));
        });
    if (!has_points(node)) return false;
    for (const PaintItem& item : appearance(node)->items) {
        const auto* stroke = std::get_if<Stroke>(&item);
        const auto* fill = std::get_if<Fill>(&item);
        if (!(stroke ? stroke->visible : fill->visible)) continue;
        const Color own = (stroke ? stroke->paint : fill->paint).sample_color();
        if (own != color.value_or(own)) return false;
        color = own;
    }
    return true;
}

// They have sides without steps.
static void add_sides(const ExtrudeEffect& effect, Point back, const Node& node, const Transform& parent,
                      EffectWork& work, ExpandContext& context) {
    const Transform world = parent * node.transform;
    if (const Nodes* inside = children(node)) {
        for (const Shared<Node>& child : *inside)
            if (child->visible) add_sides(effect, back, *child, world, work, context);
        return;
    }
    const auto outline = node_local_path(node);
    const auto to_own = inverse(world);
    if (!outline || !to_own) return;
    const Point own_back = *to_own * back - *to_own * Point();
    for (const PaintItem& item : appearance(node)->items) {
        const auto* stroke = std::get_if<Stroke>(&item);
        const auto* fill = std::get_if<Fill>(&item);
        if (!(stroke ? stroke->visible : fill->visible)) continue;
        constexpr std::int64_t cost = 20 * point_work;
        if (context.outlines.left < cost * std::ssize(outline->path)) return;
        const auto area = stroke ? try_outline_stroke(outline->path, outline->rule, *stroke, context.outlines)
                                 : try_boolean_paths(CombineOp::unite, {&*outline, 1}, context.outlines);
        if (!area) return;
        Fill side{.paint = Solid{shaded((stroke ? stroke->paint : fill->paint).sample_color(), effect.shade)}};
        side.opacity = stroke ? stroke->opacity : fill->opacity;
        Node sides{.id = ++context.last_id, .transform = world};
        Path way = swept(*area, own_back);
        context.outlines.left -= cost * std::ssize(*area) + point_work * std::ssize(way);
        if (context.options.shows_lines && context.joined_sides.left > 0) {
            const FilledPath overlapping{way, FillRule::non_zero};
            if (auto plain = try_boolean_paths(CombineOp::unite, {&overlapping, 1}, context.joined_sides))
                way = std::move(*plain);
        }
        sides.kind = PathObject{std::move(way), FillRule::non_zero, {{std::move(side)}}};
        work.below.push_back(std::move(sides));
    }
}

void apply(const ExtrudeEffect& effect, EffectWork& work, ExpandContext& context) {
    if (!(effect.depth > 0)) return;
    const Point back = rotation(effect.angle * std::numbers::pi / 180) * Point{effect.depth, 0};
    Node shapes = work.object;
    edit_tree(shapes, [](Node& part) {
        if (std::holds_alternative<TextObject>(part.kind)) part = text_as_shapes(part);
    });
    std::int64_t points = 0;
    visit_all(shapes, [&](const Node& part) {
        if (const auto* path = std::get_if<PathObject>(&part.kind)) points += std::ssize(path->path);
    });
    const bool is_long = 200 * point_work * points > context.outlines.left;  // as pages of text, whose steps are small
    std::optional<Color> color;
    if (has_points(shapes) || (has_one_color(shapes, color) && !is_long))
        return add_sides(effect, back, shapes, {}, work, context);

    const auto wanted = static_cast<std::uint64_t>(std::clamp(std::ceil(effect.depth), 2.0, 80.0));
    const std::uint64_t layers = take_copies(wanted, work.object, work.object.id, context);
    Node side = copy_of(work.object, work.object.transform);
    shade_paints(side, effect.shade);
    // The farthest one lies lowest.
    for (std::uint64_t layer = layers; layer != 0; --layer) {
        Node copy = side;
        copy.id = ++context.last_id;
        copy.transform = translation(back * (double(layer) / double(layers))) * side.transform;
        work.below.push_back(std::move(copy));
    }
}
