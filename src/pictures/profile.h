// What the numbers of a picture mean: phones and cameras store other reds, greens and blues than screens show.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "pictures/decode.h"

class ColorProfile {
public:
    // Of an ICC profile. None where all can stay as it is: the colors are nearly those of screens (sRGB), or the
    // profile needs more than curves and a matrix.
    static std::optional<ColorProfile> read(std::string_view icc);

    void show_on_screen(std::span<std::uint8_t> rgba) const;

private:
    using Rgb = std::array<std::uint8_t, 3>;
    Rgb shown(const std::uint8_t* rgb) const;

    std::array<std::array<float, 256>, 3> light_{};  // that the bytes of each color stand for
    std::array<std::array<float, 3>, 3> mix_{};      // of the lights of screens, in rows
};
