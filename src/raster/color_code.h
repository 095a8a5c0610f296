// Colors with eight bits a component, as texts and numbers.
#pragma once

#include <cstdint>
#include <string>

#include "raster/color.h"

// "#ff8000", or "#ff800080" when it is not opaque.
std::string color_to_hex(const Color& color);
// Red in the lowest byte, then green, blue and alpha.
std::uint32_t color_to_packed_rgba(const Color& color);
inline bool same_color(const Color& a, const Color& b) { return color_to_packed_rgba(a) == color_to_packed_rgba(b); }
