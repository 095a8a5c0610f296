// Texts become shapes.
#pragma once

#include <span>

#include "document/node.h"

// A group with a path for every run, which looks like the text. The paths have no ids yet.
Node text_as_shapes(const Node& text);

// In the place of each selected text, also of those in groups, comes such a group. Gives the new selection.
std::vector<Id> outline_text(Document& document, std::span<const Id> selection);
