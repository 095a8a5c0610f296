// Lines of text in another font take the room that they had in the file's own.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "document/text/text_object.h"

// What one code wrote, or a gap: how far along the line it begins and ends.
struct PdfLetter {
    std::size_t end = 0;  // in the text, where the next one begins
    double from = 0, to = 0;
    bool is_in_formula = false;  // where letters have room at their sides that texts don't give them
    bool is_only_gap = false;    // that looks like a space
};

// How a file names brackets in Hebrew and Arabic, where those that open are seen as others that close.
enum class PdfBrackets : std::uint8_t { unknown, as_read, as_seen };

// A bracket of Hebrew or Arabic, which opens towards what it holds, by its name in a line that is written as it is
// seen.
char32_t bracket_as_read(char32_t bracket, std::string_view seen);

// The line has one run. Each of its words gets the place and the width that its letters tell.
void fit_line(Paragraph& line, const std::vector<PdfLetter>& letters, PdfBrackets brackets = PdfBrackets::unknown);
