// Which font of this computer shows the letters of a PDF's font.
#pragma once

#include "formats/pdf/encoding.h"
#include "formats/pdf/file.h"
#include "text/fonts.h"

struct PdfFontChoice {
    FontName font;
    PdfEncoding encoding = PdfEncoding::latin;  // of its codes
    bool is_guess = false;                      // as the file says little: its widths may tell more
    std::string replaced{};                     // the family that this one stands in for, of another name
};
PdfFontChoice choose_font(PdfFile& file, const PdfDictionary& font);
// What the file tells about the font itself.
PdfObject font_descriptor(PdfFile& file, const PdfDictionary& font);
