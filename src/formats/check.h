// What often goes wrong in print and on cutters, counted before an export.
#pragma once

#include "document/node.h"

struct ExportWarnings {
    std::uint64_t outside = 0;  // top-level objects that no artboard shows
    std::uint64_t thin = 0;     // objects with a stroke below a quarter of a point
    std::uint64_t coarse = 0;   // pictures with fewer than 150 pixels to the inch
    std::uint64_t texts = 0;

    bool operator==(const ExportWarnings&) const = default;
};
// Of everything that can be seen.
ExportWarnings count_export_warnings(const Document& document);
