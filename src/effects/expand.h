// Live effects become plain objects.
#pragma once

#include "document/node.h"

struct ExpandOptions {
    double scale = 1;           // pixels to the point, of effects made of pixels
    double most_pixels = 24e6;  // in one of them
};
Document expand_effects(const Document& document, const ExpandOptions& options);
