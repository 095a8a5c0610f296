// Colors, the stops of gradients and the ways to blend.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "json/record.h"

// Components from 0 to 1, not premultiplied.
struct Color {
    float r = 0, g = 0, b = 0, a = 1;

    bool operator==(const Color&) const = default;
};
// An opaque color as written in style sheets: 0xff8000 is orange.
constexpr Color rgb_color(std::uint32_t rgb) {
    return {static_cast<float>(rgb >> 16 & 255) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
            static_cast<float>(rgb & 255) / 255, 1};
}
// From the first, where the part is 0, to the second.
Color mix(const Color& from, const Color& to, float part);

struct GradientStop {
    float offset = 0;
    Color color;
    float midpoint = 0.5f;  // where the color is half way to the next stop's

    bool operator==(const GradientStop&) const = default;
    static const json::Record& record();
};

enum class GradientExtend : std::uint8_t { pad, repeat, reflect };

enum class BlendMode : std::uint8_t {
    normal,
    darken,
    multiply,
    color_burn,
    lighten,
    screen,
    color_dodge,
    overlay,
    soft_light,
    hard_light,
    difference,
    exclusion,
    hue,
    saturation,
    color,
    luminosity,
};

std::span<const std::string_view> names(GradientExtend);
std::span<const std::string_view> names(BlendMode);

struct ColorSample {
    float offset = 0;
    Color color;

    bool operator==(const ColorSample&) const = default;
};
// The stops in order, with one more color where a midpoint is off center. Never empty.
std::vector<ColorSample> gradient_color_samples(std::span<const GradientStop> stops);
Color sample_gradient(std::span<const GradientStop> stops, float at);

bool read(json::Reader& in, Color& color);
void write(json::Writer& out, const Color& color);
