// What a drawing looks like, for tests.
#pragma once

#include <string>

#include "render/region_image.h"

// The pixels of the first row: 'r', 'g', 'b', 'k' for full colors, '.' for nothing, '?' for others.
inline std::string first_row(const Document& document, const Rect& region) {
    const auto image = render_region_image(document, region, {});
    std::string seen;
    for (std::size_t i = 0; i != 4 * image->width; i += 4) {
        const std::uint8_t* p = image->rgba.data() + i;
        const std::string_view full =
            p[3] == 0                       ? "."
            : p[3] != 255                   ? "?"
            : p[0] == 255 && !p[1] && !p[2] ? "r"
            : p[1] == 255 && !p[0] && !p[2] ? "g"
            : p[2] == 255 && !p[0] && !p[1] ? "b"
            : !p[0] && !p[1] && !p[2]
                ? "k"
                : "?";
        seen += full;
    }
    return seen;
}
