// Formats that hold amounts of light.
#pragma once

#include <cmath>
#include <cstdint>

// As screens show it: 1 is white, and what is brighter too.
inline std::uint8_t screen_byte(float light) {
    if (!(light > 0)) return 0;
    const float shown = light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
    return shown >= 1 ? 255 : static_cast<std::uint8_t>(shown * 255 + 0.5f);
}
