// The font that a PDF file carries, which knows its letters better than some programs that embed it.
#pragma once

#include <string_view>
#include <unordered_map>

#include "formats/pdf/file.h"
#include "text/fonts.h"

// The codes of texts are the numbers of its glyphs. Null where they aren't, or where it can't be read.
Font own_font(PdfFile& file, const PdfDictionary& font);

// Some programs give one letter the text of a whole line, and none to others. The font itself knows better. Where it
// joins letters, the same one here may tell which they are.
void correct_texts(const FontInstance& own, const FontName& here,
                   std::unordered_map<std::uint32_t, std::string>& texts);
// Whether a text is more than one letter can say.
bool is_line(std::string_view text);
