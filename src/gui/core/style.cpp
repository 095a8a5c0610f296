/*
 * Converts colors between RGB and HSL, reads them from hex text and lays one over another. Hsla is
 * the form that callers keep; hex and over work on RGB channels and come back through hsla.
 */
#include "gui/core/style.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace gui {

Hsla hsla(Color color) {
    const float most = std::max({color.r, color.g, color.b}), least = std::min({color.r, color.g, color.b});
    const float range = most - least, lightness = (most + least) / 2;
    // Greys have no hue. Leaving here also keeps the divisions below from dividing by zero, as
    // black and white would.
    if (range <= 0) return {0, 0, lightness, color.a};
    float sixths =
        most == color.r   ? (color.g - color.b) / range
        : most == color.g ? (color.b - color.r) / range + 2
                          : (color.r - color.g) / range + 4;
    // Reds that lean to blue come out negative: red 1, green 0, blue 0.5 gives -0.5, which becomes
    // 5.5 and a hue of about 0.92.
    if (sixths < 0) sixths += 6;
    return {sixths / 6, range / (1 - std::abs(2 * lightness - 1)), lightness, color.a};
}

Color rgb(Hsla color) {
    const float s = std::clamp(color.s, 0.f, 1.f), l = std::clamp(color.l, 0.f, 1.f);
    const float chroma = (1 - std::abs(2 * l - 1)) * s;
    // The hue goes round: 1.25 and -0.75 both mean 0.25.
    const float sixths = (color.h - std::floor(color.h)) * 6;
    const float second = chroma * (1 - std::abs(std::fmod(sixths, 2.f) - 1)), least = l - chroma / 2;
    const auto with = [&](float r, float g, float b) {
        return Color{r + least, g + least, b + least, std::clamp(color.a, 0.f, 1.f)};
    };
    switch (static_cast<int>(sixths)) {
        case 0: return with(chroma, second, 0);
        case 1: return with(second, chroma, 0);
        case 2: return with(0, chroma, second);
        case 3: return with(0, second, chroma);
        case 4: return with(second, 0, chroma);
        // Also takes a full 6, which rounding gives for a hue just below 0; second is 0 then,
        // which makes it red.
        default: return with(chroma, 0, second);
    }
}

Hsla hex(std::string_view text) {
    if (text.starts_with('#')) text.remove_prefix(1);
    float channels[4] = {0, 0, 0, 1};
    if (text.size() != 6 && text.size() != 8) return black;
    for (std::size_t i = 0; i < text.size(); i += 2) {
        int value = 0;
        for (const char c : text.substr(i, 2)) {
            if (hex_digit(c) < 0) return black;
            // Two digits make a channel: "d7" is 13 * 16 + 7 = 215, or about 0.84.
            value = value * 16 + hex_digit(c);
        }
        channels[i / 2] = static_cast<float>(value) / 255;
    }
    return hsla({channels[0], channels[1], channels[2], channels[3]});
}

Hsla over(Hsla top, Hsla base) {
    if (top.a >= 1) return top;
    if (top.a <= 0) return base;
    const Color a = rgb(top), b = rgb(base);
    // Mixed in RGB, since hues can't be averaged: the mean of two reds at 0.95 and 0.05 would be
    // cyan.
    const auto mix = [&](float above, float below) { return above * top.a + below * (1 - top.a); };
    Hsla mixed = hsla({mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), 1});
    mixed.a = base.a;
    return mixed;
}

}  // namespace gui
