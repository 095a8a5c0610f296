// The colors that style sheets know by name, in the order of the alphabet.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

struct ColorName {
    std::string_view name;
    std::uint32_t rgb;
};
std::span<const ColorName> color_names();
