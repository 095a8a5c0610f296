// What a drawing looks like, for tests.
#pragma once

#include <array>
#include <string>

#include "render/region_image.h"

// The pixels of the first row: 'r', 'g', 'b', 'k' for full colors, '.' for nothing, '?' for others.
inline std::string first_row(const Document& document, const Rect& region) {
    const auto image = render_region_image(document, region, {});
    const auto letter = [](const std::array<int, 4>& pixel) {
        if (pixel[3] == 0) return '.';
        if (pixel == std::array{255, 0, 0, 255}) return 'r';
        if (pixel == std::array{0, 255, 0, 255}) return 'g';
        if (pixel == std::array{0, 0, 255, 255}) return 'b';
        return pixel == std::array{0, 0, 0, 255} ? 'k' : '?';
    };
    std::string seen;
    for (std::size_t i = 0; i != 4 * image->width; i += 4) {
        const std::uint8_t* p = image->rgba.data() + i;
        seen += letter({p[0], p[1], p[2], p[3]});
    }
    return seen;
}
