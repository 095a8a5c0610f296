#include "formats/dxf/colors.h"

#include <cmath>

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
    int nearest = 0;
    float least = 9;
    for (int i = 0; i != 9; ++i) {
        const Color& c = first_colors[i];
        const float r = c.r - color.r, g = c.g - color.g, b = c.b - color.b;
        const float distance = r * r + g * g + b * b;
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest + 1;
}
