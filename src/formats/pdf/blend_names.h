// Blend modes as PDF files call them, in the order of ours.
#pragma once

#include <string_view>

inline constexpr std::string_view pdf_blend_names[] = {
    "Normal",    "Darken",    "Multiply",   "ColorBurn", "Lighten", "Screen",     "ColorDodge", "Overlay",
    "SoftLight", "HardLight", "Difference", "Exclusion", "Hue",     "Saturation", "Color",      "Luminosity"};
