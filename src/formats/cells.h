// Pictures are shown smooth, which would blur the cells of heat maps. Where a file wants to see them, each becomes many
// pixels.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// How many of them side by side make its edges sharp. So many cells take this room on the page, in points.
inline std::uint32_t pixels_of_cell(double room, std::uint32_t cells) {
    if (cells == 1) return 1;  // it has no neighbours that it would run into
    constexpr double pixels_a_point = 4;
    constexpr std::uint32_t most = 1024;  // of all cells
    const double wanted = std::ceil(pixels_a_point * room / cells);
    return wanted > 1 ? static_cast<std::uint32_t>(std::min<double>(wanted, std::max(most / cells, 1u))) : 1;
}
