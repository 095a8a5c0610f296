#include "formats/dxf/colors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr Color first_colors[] = {
    {1, 0, 0, 1}, {1, 1, 0, 1},          {0, 1, 0, 1},
    {0, 1, 1, 1}, {0, 0, 1, 1},          {1, 0, 1, 1},
    {0, 0, 0, 1}, {0.5f, 0.5f, 0.5f, 1}, {0.75f, 0.75f, 0.75f, 1}};

}  // namespace

std::optional<Color> aci_color(int index) {
    if (index < 1 || index > 255) return {};
    if (index < 10) return first_colors[index - 1];
    if (index >= 250) {
        const float grey = static_cast<float>(index - 250) / 5;
        return Color{grey, grey, grey, 1};
    }
    // Twenty-four hues, each light and dark in turn.
    const float sector = static_cast<float>((index - 10) / 10) / 4, value = index % 2 ? 0.6f : 1.f;
    const float middle = value * (1 - std::abs(std::fmod(sector, 2.f) - 1));
    switch (static_cast<int>(sector)) {
        case 0: return Color{value, middle, 0, 1};
        case 1: return Color{middle, value, 0, 1};
        case 2: return Color{0, value, middle, 1};
        case 3: return Color{0, middle, value, 1};
        case 4: return Color{middle, 0, value, 1};
        default: return Color{value, 0, middle, 1};
    }
}

int nearest_aci(const Color& color) {
    // Cutters and lasers go by the color, so only what is nearly grey becomes grey.
    const auto [darkest, lightest] = std::minmax({color.r, color.g, color.b});
    if (lightest - darkest > 0.2f) {
        constexpr float ends[] = {32, 75, 165, 195, 250, 330};  // of red to magenta, in degrees
        const float x = 2 * color.r - color.g - color.b, y = std::numbers::sqrt3_v<float> * (color.g - color.b);
        const float angle = std::atan2(y, x) * 180 / std::numbers::pi_v<float>, hue = angle < 0 ? angle + 360 : angle;
        return static_cast<int>(std::ranges::lower_bound(ends, hue) - ends) % 6 + 1;
    }
    const float grey = (color.r + color.g + color.b) / 3;
    if (grey <= 0.25f) return 7;
    return grey <= 0.625f ? 8 : 9;
}
