#include "raster/color_code.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace {

std::uint32_t byte_of(float component) {
    if (std::isnan(component)) return 0;
    return static_cast<std::uint32_t>(std::round(std::clamp(component, 0.0f, 1.0f) * 255));
}

}  // namespace

std::string color_to_hex(const Color& color) {
    const std::uint32_t alpha = byte_of(color.a);
    std::string text = fmt::format("#{:02x}{:02x}{:02x}", byte_of(color.r), byte_of(color.g), byte_of(color.b));
    if (alpha != 255) text += fmt::format("{:02x}", alpha);
    return text;
}

std::uint32_t color_to_packed_rgba(const Color& color) {
    return byte_of(color.r) | byte_of(color.g) << 8 | byte_of(color.b) << 16 | byte_of(color.a) << 24;
}
