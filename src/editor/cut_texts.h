// Texts that a change left too little room, which may stand on pages that nobody looks at.
#pragma once

struct Document;
struct Editor;

// Tells people when the shown drawing has texts that showed all of their words `before` and now lack some.
void tell_of_cut_texts(Editor& editor, const Document& before);
