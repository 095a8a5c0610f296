/*
 * Converts colors between bytes, hue with saturation and brightness, and hex text. `shifted`
 * chains the conversions: it goes to bytes, to `Hsb`, and back the same way. Its result is
 * therefore rounded to 8 bits a channel, while alpha is carried over as it was.
 */
#include "ui/hsb.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

Rgb hsb_to_rgb(Hsb color) {
    float hue = std::fmod(color.hue, 1.f);
    // `fmod` keeps the sign: a hue of -0.25 stays -0.25 and becomes 0.75 here.
    if (hue < 0) hue += 1;
    const float strongest = color.saturation * color.brightness, base = color.brightness - strongest;
    // Each channel rises and falls over the turn, a third apart from the others.
    const auto channel = [&](float at) {
        // For a hue of 1/12, `hue * 6` is 0.5. Red gets distance 2.5 and is full, green gets 1.5
        // and is half, blue gets 0.5 and stays at `base`.
        const float distance = std::abs(std::fmod(hue * 6 + at, 6.f) - 3);
        const float value = base + strongest * std::clamp(distance - 1, 0.f, 1.f);
        return static_cast<std::uint8_t>(std::clamp(std::round(value * 255), 0.f, 255.f));
    };
    return {channel(0), channel(4), channel(2)};
}

Hsb rgb_to_hsb(Rgb color) {
    const float r = color[0] / 255.f, g = color[1] / 255.f, b = color[2] / 255.f;
    const float most = std::max({r, g, b}), spread = most - std::min({r, g, b});
    // Greys have no hue, and both divisions below would be by zero for black.
    if (spread == 0) return {0, 0, most};
    float sector = 0;
    // Adding 6 keeps the hue from going negative: for 255, 0, 51 the sector is -0.2 + 6 = 5.8.
    if (most == r)
        sector = g >= b ? (g - b) / spread : (g - b) / spread + 6;
    else
        sector = most == g ? (b - r) / spread + 2 : (r - g) / spread + 4;
    return {sector / 6, spread / most, most};
}

Rgb rgb_bytes(Color color) {
    const auto byte = [](float channel) {
        return static_cast<std::uint8_t>(std::lround(std::clamp(channel, 0.f, 1.f) * 255));
    };
    return {byte(color.r), byte(color.g), byte(color.b)};
}
Color color_of(Rgb bytes) { return {bytes[0] / 255.f, bytes[1] / 255.f, bytes[2] / 255.f, 1}; }

Color shifted(const Color& color, double hue, double saturation, double brightness) {
    Hsb hsb = rgb_to_hsb(rgb_bytes(color));
    // May leave the range from 0 to 1; `hsb_to_rgb` wraps it.
    hsb.hue += static_cast<float>(hue / 360);
    hsb.saturation = std::clamp(hsb.saturation + static_cast<float>(saturation / 100), 0.f, 1.f);
    hsb.brightness = std::clamp(hsb.brightness + static_cast<float>(brightness / 100), 0.f, 1.f);
    Color result = color_of(hsb_to_rgb(hsb));
    result.a = color.a;
    return result;
}

std::string hex_digits(Rgb color) { return fmt::format("{:02X}{:02X}{:02X}", color[0], color[1], color[2]); }

std::optional<Rgb> read_hex_digits(std::string_view text) {
    constexpr std::string_view blanks = " \t\n\r";
    // Where nothing but blanks is left, `npos` is cut to the size here, and `npos + 1` is 0 in the
    // next line, so the text ends up empty.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    text = text.substr(0, text.find_last_not_of(blanks) + 1);
    text.remove_prefix(std::min(text.find_first_not_of('#'), text.size()));
    if ((text.size() != 3 && text.size() != 6) || text.find_first_not_of("0123456789abcdefABCDEF") != text.npos)
        return {};
    Rgb color{};
    const std::size_t digits = text.size() / 3;
    for (std::size_t i = 0; i < 3; ++i) {
        std::from_chars(text.data() + i * digits, text.data() + (i + 1) * digits, color[i], 16);
        // One digit stands for two: "d" is 13, and 13 * 17 = 221 is "dd".
        if (digits == 1) color[i] = static_cast<std::uint8_t>(color[i] * 17);
    }
    return color;
}
