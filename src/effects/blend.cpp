// Steps between the objects of a group, each with an outline and a color on the way from one to the next.
#include <algorithm>
#include <array>
#include <cmath>

#include "document/commands/appearance.h"
#include "effects/apply.h"
#include "geometry/curve.h"

namespace {

constexpr std::size_t corners = 96;  // of each step
constexpr std::size_t most_steps = 200;
using Outline = std::array<Point, corners>;
using Bytes = std::array<int, 4>;  // red, green, blue, alpha

// Corners at even distances along the object's outline, the highest one first.
std::optional<Outline> outline_of(const Node& object) {
    std::vector<Polyline> lines = flatten(collect_outlines(object), 0.25);
    if (lines.empty()) return {};
    Polyline& line = *std::ranges::max_element(lines, {}, [](const Polyline& line) { return line.points.size(); });
    std::vector<Point>& points = line.points;
    if (line.closed) points.push_back(points.front());
    if (points.size() < 2) return {};

    double length = 0;
    for (std::size_t i = 1; i < points.size(); ++i) length += distance(points[i - 1], points[i]);
    const double step = length / (line.closed ? corners : corners - 1);
    Outline outline;
    std::size_t next = 1;
    double passed = 0;  // up to the point before the next
    for (std::size_t i = 0; i != corners; ++i) {
        const double wanted = step * static_cast<double>(i);
        double piece = distance(points[next - 1], points[next]);
        for (; passed + piece < wanted && next + 1 < points.size(); piece = distance(points[next - 1], points[next])) {
            passed += piece;
            ++next;
        }
        outline[i] = lerp(points[next - 1], points[next], piece > 0 ? std::min((wanted - passed) / piece, 1.0) : 0);
    }
    const auto is_higher = [](Point a, Point b) { return std::pair(a.y, a.x) < std::pair(b.y, b.x); };
    std::ranges::rotate(outline, std::ranges::min_element(outline, is_higher));
    return outline;
}

Bytes fill_of(const Node& object) {
    Color color;
    if (const auto look = first_appearance(object)) {
        const auto is_fill = [](const PaintItem& item) { return std::holds_alternative<Fill>(item); };
        const auto fill = std::ranges::find_if(look->items, is_fill);
        if (fill != look->items.end()) color = std::get<Fill>(*fill).paint.sample_color();
    }
    const auto byte = [](float part) { return static_cast<int>(std::lround(std::clamp(part, 0.f, 1.f) * 255)); };
    return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

Point middle(const Outline& outline) {
    Point sum;
    for (const Point point : outline) sum = sum + point;
    return sum / corners;
}

struct Pair {
    std::optional<Outline> from_outline, to_outline;
    Bytes from, to;

    bool has_outlines() const { return from_outline && to_outline; }

    std::size_t wanted_steps(const BlendEffect& effect) const {
        double steps = 1;
        switch (effect.spacing) {
            case BlendSpacing::steps: steps = effect.steps; break;
            case BlendSpacing::smooth:
                for (std::size_t i = 0; i != from.size(); ++i)
                    steps = std::max(steps, std::abs(double(to[i] - from[i])));
                break;
            case BlendSpacing::distance:
                if (effect.distance > 0 && has_outlines())
                    steps = std::floor(distance(middle(*from_outline), middle(*to_outline)) / effect.distance) - 1;
                break;
        }
        return static_cast<std::size_t>(std::clamp(steps, 1.0, double(most_steps)));
    }

    Node step(double t, Id id) const {
        Path path;
        for (std::size_t i = 0; i != corners; ++i)
            path.push_back({i == 0 ? Verb::move : Verb::line, {lerp((*from_outline)[i], (*to_outline)[i], t)}});
        path.push_back({Verb::close, {}});
        const auto part = [&](std::size_t i) {
            return static_cast<float>(std::round(from[i] + (to[i] - from[i]) * t) / 255);
        };
        return {
            .id = id,
            .kind = PathObject{std::move(path), FillRule::non_zero, plain_fill({part(0), part(1), part(2), part(3)})}};
    }
};

}  // namespace

void apply(const BlendEffect& effect, EffectWork& work, ExpandContext& context) {
    const Group* group = std::get_if<Group>(&work.object.kind);
    if (!group) return;
    Nodes objects;
    for (const Shared<Node>& child : group->children)
        if (child->visible) objects.push_back(child);
    if (objects.size() < 2) return;

    std::vector<Pair> pairs;
    std::uint64_t wanted = 0;
    for (std::size_t i = 1; i < objects.size(); ++i) {
        const Node &from = *objects[i - 1], &to = *objects[i];
        pairs.push_back({pairs.empty() ? outline_of(from) : pairs.back().to_outline, outline_of(to),
                         pairs.empty() ? fill_of(from) : pairs.back().to, fill_of(to)});
        wanted += pairs.back().wanted_steps(effect);
    }
    const std::uint64_t given = std::min(wanted, context.copies_left);
    if (given < wanted && std::ranges::find(context.cut, work.object.id) == context.cut.end())
        context.cut.push_back(work.object.id);

    Nodes blended;
    for (std::size_t i = 0; i != pairs.size(); ++i) {
        blended.push_back(objects[i]);
        if (!pairs[i].has_outlines()) continue;
        const std::uint64_t steps = given * pairs[i].wanted_steps(effect) / wanted;
        context.copies_left -= steps;
        for (std::uint64_t step = 1; step <= steps; ++step)
            blended.push_back(pairs[i].step(double(step) / double(steps + 1), ++context.last_id));
    }
    blended.push_back(objects.back());
    work.object.kind = Group{std::move(blended)};
}
