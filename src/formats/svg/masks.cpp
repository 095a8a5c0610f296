// Masks, and filters that do nothing but change colors.
#include <algorithm>
#include <array>
#include <cmath>

#include "formats/svg/convert.h"
#include "geometry/path_bounds.h"

namespace {

std::vector<const XmlElement*> elements_in(const XmlElement& element) {
    std::vector<const XmlElement*> elements;
    for (const XmlElement& child : element)
        if (!child.name.empty()) elements.push_back(&child);
    return elements;
}

using ColorMatrix = std::array<double, 20>;  // rows of factors for red, green, blue and opacity, and what is added

std::optional<ColorMatrix> color_matrix(const XmlElement& step) {
    ColorMatrix matrix{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};
    const std::vector<double> values = read_numbers(step["values"]);
    if (step["type"] == "saturate") {
        constexpr double gray[] = {0.213, 0.715, 0.072};
        const double colorful = values.empty() ? 1 : values[0];
        for (std::size_t row = 0; row != 3; ++row)
            for (std::size_t i = 0; i != 3; ++i) matrix[5 * row + i] = (1 - colorful) * gray[i] + colorful * (row == i);
        return matrix;
    }
    if (!step["type"].empty() && step["type"] != "matrix") return {};
    if (values.size() == matrix.size()) std::ranges::copy(values, matrix.begin());
    const bool keeps_opacity = std::ranges::equal(std::span(matrix).last(5), std::array{0, 0, 0, 1, 0});
    return keeps_opacity ? std::optional(matrix) : std::nullopt;
}

float light_of(float shown) { return shown <= 0.04045f ? shown / 12.92f : std::pow((shown + 0.055f) / 1.055f, 2.4f); }
float shown_as(float light) {
    return light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}

bool inverts(const ColorMap& filter) { return filter && filter({0, 0.25f, 1, 1}) == Color{1, 0.75f, 0, 1}; }

bool covers_white(const Node& node, const Transform& parent, const Rect& room) {
    const PathObject* object = std::get_if<PathObject>(&node.kind);
    if (!object || object->appearance.items != std::vector<PaintItem>{Fill{Solid{{1, 1, 1, 1}}}}) return false;
    const Rect box = bounds(object->path, parent * node.transform);
    return contains(box, {room.x0, room.y0}) && contains(box, {room.x1, room.y1});
}

}  // namespace

ColorMap SvgConversion::color_filter(const SvgStyle& style) const {
    const XmlElement* filter = find(style[SvgProperty::filter], "filter");
    const std::vector<const XmlElement*> steps = filter ? elements_in(*filter) : std::vector<const XmlElement*>();
    if (steps.size() != 1 || steps[0]->name != "feColorMatrix") return {};
    const auto matrix = color_matrix(*steps[0]);
    if (!matrix) return {};
    const SvgStyle own = style_of(*steps[0], style_of(*filter, style_around(*filter)));
    const bool in_light = own[SvgProperty::color_interpolation_filters] != "sRGB";
    return [matrix = *matrix, in_light](const Color& color) {
        std::array<float, 4> from{color.r, color.g, color.b, color.a}, to = from;
        if (in_light) std::ranges::transform(std::span(from).first(3), from.begin(), light_of);
        for (std::size_t row = 0; row != 3; ++row) {
            double sum = matrix[5 * row + 4];
            for (std::size_t i = 0; i != 4; ++i) sum += matrix[5 * row + i] * from[i];
            to[row] = static_cast<float>(std::clamp(sum, 0.0, 1.0));
            if (in_light) to[row] = shown_as(to[row]);
        }
        return Color{to[0], to[1], to[2], to[3]};
    };
}

std::optional<OpacityMask> SvgConversion::convert_mask(
    const XmlElement& mask, const std::optional<Rect>& box, const SvgViewport& viewport) {
    const auto unit = svg_units(mask["maskContentUnits"], box);
    const bool in_user_space = mask["maskUnits"] == "userSpaceOnUse";
    const auto region_unit = svg_units(in_user_space ? "" : "objectBoundingBox", box);
    if (!unit || !region_unit) return {};
    const SvgStyle style = style_of(mask, style_around(mask));

    const double width = in_user_space ? viewport.width : 1, height = in_user_space ? viewport.height : 1;
    const Point corner{style.length(mask["x"], width, -0.1 * width), style.length(mask["y"], height, -0.1 * height)};
    const Rect region = transformed(
        *region_unit, {corner.x, corner.y, corner.x + style.length(mask["width"], width, 1.2 * width),
                       corner.y + style.length(mask["height"], height, 1.2 * height)});

    Nodes nodes = convert_children(mask, style, viewport);
    bool is_inverted = false, on_white = false;
    const std::vector<const XmlElement*> elements = elements_in(mask);
    if (nodes.size() == elements.size() && (nodes.size() == 1 || nodes.size() == 2)) {
        // What lies inverted in it, alone or on white ground, keeps its own colors: the mask itself can invert.
        const ColorMap filter = color_filter(style_of(*elements.back(), style));
        on_white = nodes.size() == 2 && box && covers_white(*nodes.front(), *unit, *box);
        is_inverted = inverts(filter) && (nodes.size() == 1 || on_white);
        if (is_inverted) map_colors(nodes.edit(nodes.size() - 1).edit(), filter);
        if (is_inverted && on_white) nodes.take(0);
    }
    Node content = make_node(Group{std::move(nodes)});
    content.transform = *unit;
    if (style[SvgProperty::mask_type] == "alpha") whiten(document_, content, whitened_);
    if (!fits(content, region)) content = clipped(std::move(content), region);
    if (const XmlElement* more = find(style[SvgProperty::mask], "mask")) {
        const Reference following(*this, *more);
        auto outer = following ? convert_mask(*more, box, viewport) : std::nullopt;
        if (!outer) return {};
        content = wrapped(std::move(content));
        content.mask = std::move(outer);
    }
    return OpacityMask{std::move(content), is_inverted, !is_inverted || on_white};
}
