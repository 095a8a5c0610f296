// Light or dark, as the person or the desktop wants it, and the program's own themes.
#pragma once

#include <cstdint>

#include "gui/kit/theme.h"

enum class ColorScheme : std::uint8_t { system, light, dark };

const gui::Theme& program_theme(bool dark);

// Puts the program's themes into force and follows the desktop where that was chosen.
void set_appearance(ColorScheme appearance);
ColorScheme appearance();
void follow_system_appearance();  // when the desktop turned light or dark

gui::Hsla backdrop_color();  // around the artboards
