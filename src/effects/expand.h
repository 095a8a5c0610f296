// Live effects become plain objects, for whoever draws or writes a drawing.
#pragma once

#include <vector>

#include "document/node.h"

struct ExpandOptions {
    double scale = 1;           // pixels to the point, of effects made of pixels
    double most_pixels = 24e6;  // in one of them
};
// Shares with the drawing all that has no effects. `cut` gets the objects that were to have more copies than there is
// room for.
Document expand_effects(const Document& document, const ExpandOptions& options, std::vector<Id>* cut = nullptr);
