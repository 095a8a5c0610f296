// Texts become shapes.
#pragma once

#include <span>

#include "document/node.h"

// In the place of each selected text, also of those in groups, comes a group with a path for every run. Gives the new
// selection.
std::vector<Id> outline_text(Document& document, std::span<const Id> selection);
