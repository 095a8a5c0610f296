// How colors stand in files. What is published here never changes its meaning.
#include <algorithm>
#include <cmath>

#include "raster/color.h"

using json::Member;
using json::Record;
using json::required;
using json::sparse;

// A color never fails for its values: what is no number becomes 0, the rest is brought into 0..1.
bool read(json::Reader& in, Color& color) {
    float* const components[] = {&color.r, &color.g, &color.b, &color.a};
    return json::read_exactly(in, 4, [&](std::size_t i) {
        float& component = *components[i];
        if (!json::read(in, component)) return false;
        component = std::isfinite(component) ? std::clamp(component, 0.0f, 1.0f) : 0;
        return true;
    });
}

void write(json::Writer& out, const Color& color) {
    json::write_list(out, std::initializer_list<float>{color.r, color.g, color.b, color.a});
}

const Record& GradientStop::record() {
    static constexpr Member members[] = {
        required<&GradientStop::offset>("offset"), required<&GradientStop::color>("color"),
        sparse<&GradientStop::midpoint>("midpoint")};
    static constexpr Record record{"struct GradientStop", members};
    return record;
}

std::span<const std::string_view> names(GradientExtend) {
    static constexpr std::string_view all[] = {"pad", "repeat", "reflect"};
    return all;
}

std::span<const std::string_view> names(BlendMode) {
    static constexpr std::string_view all[] = {
        "normal",     "darken",     "multiply",   "color-burn", "lighten", "screen",     "color-dodge", "overlay",
        "soft-light", "hard-light", "difference", "exclusion",  "hue",     "saturation", "color",       "luminosity"};
    return all;
}
