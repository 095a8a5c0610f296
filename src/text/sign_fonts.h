// Fonts that show signs for letters: an "m" in "Symbol" is seen as "μ".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

using Signs = std::unordered_map<std::uint32_t, std::string>;  // by the codes of their letters

const Signs& signs_of_symbol();
const Signs& signs_of_wingdings();
const Signs& signs_of_wingdings_2();
const Signs& signs_of_dingbats();
const Signs& signs_of_tolerances();  // of fonts that mechanical CAD calls "GDT", "AIGDT" and the like
// Null for fonts of letters.
const Signs* signs_of_font(std::string_view family);

// What such a font shows for a letter, or for the code that Unicode leaves to it. Signs with their real name stay.
std::string shown_sign(char32_t letter, const Signs& signs);
