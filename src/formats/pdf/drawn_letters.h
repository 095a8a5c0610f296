// Fonts whose letters are drawings of the file itself, as those of type 3.
#pragma once

#include "formats/pdf/font.h"

using PdfGlyphNames = std::map<std::uint32_t, std::string>;  // by their codes

// Whether the names say nothing but the codes, as in the bitmap fonts of scientific programs.
bool are_codes(const PdfGlyphNames& names);
// What such codes say, where that is sure.
std::unordered_map<std::uint32_t, std::string> texts_of_pictures(const PdfGlyphNames& names);
// Letters that nothing names keep their look.
void read_drawings(PdfFile& file, const PdfDictionary& dictionary, const PdfGlyphNames& names, PdfFont& font);
