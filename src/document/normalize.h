// Drawings from outside, made consistent: opened, imported and pasted ones.
#pragma once

#include "document/node.h"

inline constexpr std::size_t most_artboards = 1000;  // of a drawing: files hold no more

bool can_be_artboard(const Rect& rect);  // others can't be seen, and no file brings them back

// Afterwards pictures lie under their own keys, there is an artboard and each can be shown, plain groups hold nothing
// too deep to be drawn, and new ids are free.
void normalize(Document& document);
