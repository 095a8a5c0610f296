// QR codes and barcodes: ordinary paths that remember what they say.
#pragma once

#include <string_view>

#include "base/result.h"
#include "document/node.h"

std::string_view label_of(CodeKind kind);  // the same in every language

// The bars, without the empty margin that readers need around them. Else says why the text can't be one.
Result<Path> encode(const Code& code);
// A group of the bars, which have their middle there, and what people read below them.
Result<Node> draw_code(Document& document, const Code& code, Point middle);
