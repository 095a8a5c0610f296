// What stands in the attributes and style sheets of SVG: numbers, lengths, colors, transforms.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "geometry/point.h"
#include "raster/color.h"

constexpr bool is_css_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
std::string_view trimmed(std::string_view text);

// Reads a value piece by piece. Spaces and commas between the pieces don't matter.
struct ValueReader {
    std::string_view left;

    void skip_gap();
    bool at_end();
    bool read(double& number);
    bool read(char mark);
    std::string_view word();   // letters, digits, "-", "_" and "%"
    std::string_view piece();  // up to the next gap
};

std::vector<double> read_numbers(std::string_view text);

// What percentages and units of a length refer to.
struct LengthContext {
    double whole = 0, em = 16;
};
// In user units; none when it is no length.
std::optional<double> read_length(std::string_view text, const LengthContext& context);

std::optional<Color> read_css_color(std::string_view text);
std::optional<Color> color_of_fade(std::string_view style);  // the first one that can be seen
// The identity when it makes no sense. What the ways across and down refer to counts in style sheets.
Transform read_svg_transform(std::string_view text, const LengthContext& across = {}, const LengthContext& down = {});
bool is_finite(const Transform& transform);  // else its numbers were too large

// Where a view box comes to lie in a box of this size. None: nothing of it shows.
std::optional<Transform> fit_view_box(
    std::string_view view_box, std::string_view preserve_aspect_ratio, double width, double height);
