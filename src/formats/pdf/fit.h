// Lines of text in another font take the room that they had in the file's own.
#pragma once

#include <cstddef>
#include <vector>

#include "document/text/text_object.h"

// What one code wrote, or a gap: how far along the line it begins and ends.
struct PdfLetter {
    std::size_t end = 0;  // in the text, where the next one begins
    double from = 0, to = 0;
    bool is_in_formula = false;  // where letters have room at their sides that texts don't give them
    bool is_only_gap = false;    // that looks like a space
};

// A bracket of Hebrew or Arabic, which opens towards what it holds, by its name in a line that is written as it is
// seen.
char32_t bracket_as_read(char32_t bracket, std::string_view seen);

// The line has one run. Each of its words gets the place and the width that its letters tell. Brackets of Hebrew and
// Arabic are named as they are seen, unless it is known that they are named as they are read.
void fit_line(Paragraph& line, const std::vector<PdfLetter>& letters, bool brackets_are_read = false);
