#include "render/freeform.h"

#include <algorithm>
#include <cmath>

namespace {

// The mean of all colors, each weighed by its spread and its nearness.
Color color_at(const FreeformGradient& gradient, Point at) {
    double sum = 0, r = 0, g = 0, b = 0, a = 0;
    for (const FreeformPoint& point : gradient.points) {
        const Point away = point.position - at;
        const double distance_squared = dot(away, away);
        if (distance_squared < 1e-12) return point.color;
        const double weight = (std::clamp(point.spread, 0.0, 4.0) + 0.25) / distance_squared;
        sum += weight;
        r += weight * point.color.r;
        g += weight * point.color.g;
        b += weight * point.color.b;
        a += weight * point.color.a;
    }
    if (!(sum > 0)) return {0, 0, 0, 0};
    return {float(r / sum), float(g / sum), float(b / sum), float(a / sum)};
}

}  // namespace

std::shared_ptr<const raster::Picture> freeform_picture(
    const FreeformGradient& gradient, const Rect& box, int width, int height) {
    std::vector<std::uint8_t> rgba;
    rgba.reserve(std::size_t{4} * width * height);
    for (int y = 0; y != height; ++y)
        for (int x = 0; x != width; ++x) {
            const Color color = color_at(
                gradient, {box.x0 + (x + 0.5) * box.width() / width, box.y0 + (y + 0.5) * box.height() / height});
            for (const float channel : {color.r, color.g, color.b, color.a})
                rgba.push_back(static_cast<std::uint8_t>(std::lround(std::clamp(channel, 0.f, 1.f) * 255)));
        }
    return raster::Picture::from_rgba(width, height, rgba);
}
