// Outlines on a grid of whole numbers, where areas can be found without rounding errors.
#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

struct GridPoint {
    std::int32_t x = 0, y = 0;  // within ±2^29, so that products of differences fit 64 bits

    auto operator<=>(const GridPoint&) const = default;
};
inline constexpr int largest_grid_coordinate = 1 << 29;

// Twice the area of the triangle: above 0 when p lies left of the way from a to b.
constexpr std::int64_t side(GridPoint a, GridPoint b, GridPoint p) {
    return std::int64_t{b.x - a.x} * (p.y - a.y) - std::int64_t{b.y - a.y} * (p.x - a.x);
}

// A point of an outline, with the number of the edge that starts here.
struct GridCorner {
    GridPoint at;
    int edge = 0;
};

// Corners along which x never turns back, and y neither. So its ends span its box, and it never meets itself.
struct GridStretch {
    int first = 0, last = 0;  // corners
    int shape = 0;
};
inline constexpr int no_shape = -1;  // for open lines, which bound no area

struct GridLines {
    std::vector<GridCorner> corners;
    std::vector<GridStretch> stretches;
};
