// What the numbers of a picture mean: phones and cameras store other reds, greens and blues than screens show.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class ColorProfile {
public:
    // Of an ICC profile. None where all can stay as it is, since the colors are nearly those of screens (sRGB).
    static std::optional<ColorProfile> read(std::string_view icc);

    void show_on_screen(std::span<std::uint8_t> rgba) const;

private:
    std::shared_ptr<void> to_screen_;
};

// A JPEG file gets the profile, unless it has one.
std::string with_profile(std::string jpeg, std::string_view icc);
