// How wide the letters of a PDF's font are tells which font here looks like it, and how large it draws them.
#pragma once

#include "formats/pdf/font.h"

// The usual fonts need not say how wide their letters are: ours were made alike.
void measure_widths(PdfFont& font);
// For a font of which the file says little. Families that are known from elsewhere in it keep their stand-in.
void choose_stand_in(PdfFont& font, bool has_serifs, PdfStandIns& known);
// Some fonts draw letters far larger or smaller than the size of the text says.
void measure_size(PdfFile& file, const PdfDictionary& dictionary, bool is_drawn, PdfFont& font);
