// Whether a font can show a word in Latin letters, such as the name of its family.
#pragma once

class FontInstance;

bool has_latin_letters(const FontInstance& font);
