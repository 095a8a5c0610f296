// Fonts that show signs for letters, such as those of tolerances and hole notes.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class DxfFont : std::uint8_t { letters, greek, tolerances };
// By its name or file, such as "Symbol|b0|i0" or "gdt.shx".
DxfFont dxf_font(std::string_view name);
void add_letter(std::string& text, char letter, DxfFont font);
