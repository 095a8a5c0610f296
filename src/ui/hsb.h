// Colors as people pick them: hue, saturation and brightness, each from 0 to 1.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "raster/color.h"

using Rgb = std::array<std::uint8_t, 3>;  // red, green, blue

struct Hsb {
    float hue = 0, saturation = 0, brightness = 0;
};

Rgb hsb_to_rgb(Hsb color);  // any hue: a full turn leads back to red
Hsb rgb_to_hsb(Rgb color);

Rgb rgb_bytes(Color color);
Color color_of(Rgb bytes);

// Turns the hue by degrees, and raises saturation and brightness by percent of their range.
Color shifted(const Color& color, double hue, double saturation, double brightness);

std::string hex_digits(Rgb color);                          // "D70A0F"
std::optional<Rgb> read_hex_digits(std::string_view text);  // also "#d70a0f" and "#d00"
