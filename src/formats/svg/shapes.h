// The outlines of SVG's basic shapes.
#pragma once

#include "formats/svg/style.h"
#include "geometry/path.h"

// What percentages refer to, and what leads to the page from there.
struct SvgViewport {
    double width = 0, height = 0;
    Transform place;

    double diagonal() const { return std::sqrt((width * width + height * height) / 2); }
};

// Empty for other elements, and for shapes without room.
Path svg_shape(const XmlElement& element, const SvgStyle& style, const SvgViewport& viewport);
// With a box, it turns and grows about a place in that one, and not in the viewport.
Transform svg_transform(const SvgStyle& style, const SvgViewport& viewport, const std::optional<Rect>& box = {});
bool has_page_lines(const SvgStyle& style);  // as wide on every scale
// How many times as wide its lines are as they say, in their own units.
double svg_line_scale(const SvgStyle& style, const SvgViewport& viewport);
Point svg_corner(const SvgStyle& style, const SvgViewport& viewport);
// Places 0 to 1 in the box when the units are those of it. None: the element has no room that they could refer to.
std::optional<Transform> svg_units(std::string_view units, const std::optional<Rect>& box);
