#include "raster/color.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

// Sorts all floats, also those that are not numbers: they come last.
std::int32_t sort_key(float v) {
    auto bits = std::bit_cast<std::int32_t>(v);
    return bits ^ static_cast<std::int32_t>(static_cast<std::uint32_t>(bits >> 31) >> 1);
}

}  // namespace

Color mix(const Color& a, const Color& b, float part) {
    return {a.r + part * (b.r - a.r), a.g + part * (b.g - a.g), a.b + part * (b.b - a.b), a.a + part * (b.a - a.a)};
}

std::vector<ColorSample> gradient_color_samples(std::span<const GradientStop> stops) {
    if (stops.empty()) return {{0, {0, 0, 0, 1}}};
    std::vector<GradientStop> sorted(stops.begin(), stops.end());
    for (GradientStop& stop : sorted) stop.offset = std::clamp(stop.offset, 0.0f, 1.0f);
    std::ranges::stable_sort(sorted, {}, [](const GradientStop& stop) { return sort_key(stop.offset); });

    std::vector<ColorSample> samples;
    for (std::size_t i = 0; i < sorted.size(); ++i) {
        const GradientStop& stop = sorted[i];
        samples.push_back({stop.offset, stop.color});
        if (i + 1 == sorted.size() || !(std::abs(stop.midpoint - 0.5f) > 0.001f)) continue;
        const GradientStop& next = sorted[i + 1];
        float middle = std::clamp(stop.midpoint, 0.05f, 0.95f);
        samples.push_back({stop.offset + middle * (next.offset - stop.offset), mix(stop.color, next.color, 0.5f)});
    }
    return samples;
}

Color sample_gradient(std::span<const GradientStop> stops, float at) {
    at = std::clamp(at, 0.0f, 1.0f);
    std::vector<ColorSample> samples = gradient_color_samples(stops);
    ColorSample before = samples.front();
    for (const ColorSample& sample : samples) {
        if (sample.offset >= at) {
            if (!(sample.offset > before.offset)) return sample.color;
            return mix(before.color, sample.color, (at - before.offset) / (sample.offset - before.offset));
        }
        before = sample;
    }
    return samples.back().color;
}
