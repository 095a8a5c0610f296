#include "document/copies.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "document/bounds.h"
#include "document/tree.h"
#include "geometry/path.h"

static bool can_be_drawn(const Transform& place) {
    const auto is_near = [](double part) { return std::abs(part) < largest_coordinate; };
    return is_near(place.a) && is_near(place.b) && is_near(place.c) && is_near(place.d) && is_near(place.e) &&
           is_near(place.f);
}

std::vector<Transform> copy_places(const TransformEffect& effect, const Rect& box) {
    const Point center = box.center();
    const Transform step =
        translation(center + Point{effect.x, effect.y}) * rotation(effect.angle * std::numbers::pi / 180) *
        scaling(effect.scale_x, effect.scale_y) * translation(-center);
    std::vector<Transform> places{{}};
    while (places.size() <= effect.copies && can_be_drawn(step * places.back())) places.push_back(step * places.back());
    return places;
}

std::vector<Transform> copy_places(const RepeatEffect& effect, const Rect& box) {
    constexpr std::size_t most_places = 5000;
    const double across = box.width() + effect.distance, down = box.height() + effect.distance;
    std::vector<Transform> places;
    switch (effect.mode) {
        case RepeatMode::radial: {
            const Point center = box.center() - Point{0, box.height() / 2 + effect.distance};
            for (std::uint32_t i = 0; i != effect.count; ++i)
                places.push_back(
                    translation(center) * rotation(i * 2 * std::numbers::pi / effect.count) * translation(-center));
            break;
        }
        case RepeatMode::grid:
            for (std::uint32_t row = 0; row != effect.rows; ++row)
                for (std::uint32_t column = 0; column != effect.count && places.size() != most_places; ++column)
                    places.push_back(translation({column * across, row * down}));
            break;
        case RepeatMode::mirror: places = {{}, {-1, 0, 0, 1, 2 * box.x1 + effect.distance, 0}}; break;
    }
    return places;
}

static std::vector<Transform> copy_places(const Effect& effect, const Rect& box) {
    if (const auto* repeat = std::get_if<RepeatEffect>(&effect)) return copy_places(*repeat, box);
    if (const auto* copies = std::get_if<TransformEffect>(&effect)) return copy_places(*copies, box);
    return {};
}

static bool makes_copies(const Effect& effect) {
    return effect.on() &&
           (std::holds_alternative<TransformEffect>(effect) || std::holds_alternative<RepeatEffect>(effect));
}
bool has_copies(const Node& node) { return std::ranges::any_of(node.effects, makes_copies); }

std::optional<Node> shown_copies(const Document& document, const Node& node) {
    constexpr std::size_t most = 5000;
    std::size_t count = 0;
    visit_all(node, [&](const Node&) { ++count; });
    Node shown = node;
    std::erase_if(shown.effects, makes_copies);
    for (const Effect& effect : node.effects) {
        if (!makes_copies(effect)) continue;
        const auto box = own_bounds(document, shown);
        if (!box) return {};
        const std::vector<Transform> places = copy_places(effect, *box);
        count *= places.size();
        if (count > most) return {};
        Nodes copies;
        for (const Transform& place : places) {
            Node copy = shown;
            copy.transform = place;
            edit_all(copy, [](Node&) {});  // none shares its parts with another
            copies.push_back(std::move(copy));
        }
        shown = Node{.id = node.id, .transform = node.transform, .kind = Group{std::move(copies)}};
    }
    return shown;
}
