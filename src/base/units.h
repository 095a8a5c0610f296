// The units in which lengths are shown and typed. Inside, a length is always in points of 1/72 inch.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class LengthUnit : std::uint8_t { points, pixels, millimetres, centimetres, inches };

inline std::span<const std::string_view> names(LengthUnit) {
    static constexpr std::string_view all[] = {"points", "pixels", "millimetres", "centimetres", "inches"};
    return all;
}
constexpr std::string_view sign(LengthUnit unit) {  // the same in every language
    constexpr std::string_view all[] = {"pt", "px", "mm", "cm", "in"};
    return all[static_cast<std::size_t>(unit)];
}
constexpr double points_in(LengthUnit unit) {
    constexpr double all[] = {1, 1, 72 / 25.4, 72 / 2.54, 72};
    return all[static_cast<std::size_t>(unit)];
}
