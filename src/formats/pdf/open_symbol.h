// The font in which office programs show the signs of "Symbol" and "Wingdings" where those are missing. Their files
// keep only the codes of these signs: how wide one is tells which font was meant.
#pragma once

#include <string>

// Of a text that the file gives, and its width in thousandths of the size. Empty where the sign isn't known.
std::string text_of_open_symbol(const std::string& text, double width);
