// Finds the parts of outlines that lie near each other.
#pragma once

#include "geometry/grid.h"

// The plane in rows. Each holds the parts of stretches that pass it, sorted by where they begin on the left.
class GridRows {
public:
    GridRows(std::span<const GridCorner> corners, std::span<const GridStretch> stretches);

    struct Part {
        int x0, x1;       // what it covers inside the row, rounded outwards
        int first, last;  // corners; the outer edges may reach beyond the row
        int stretch;
        // 1 or -1 for a single edge that passes through the whole row to the right or left, going up.
        int leaning;
    };
    struct Row {
        int y0, y1;  // without y1
        std::span<const Part> parts;

        bool has(GridPoint p) const { return p.y >= y0 && p.y < y1; }
    };
    std::size_t size() const { return row_starts_.size() - 1; }
    Row operator[](std::size_t row) const {
        const auto begin = parts_.begin() + row_starts_[row], end = parts_.begin() + row_starts_[row + 1];
        return {row_bounds_[row], row_bounds_[row + 1], {begin, end}};
    }

    // Visits the parts in the point's row that begin left of it and reach a limit, from right to left.
    // visit(part, limit) gives the new limit.
    template <class Visit>
    void for_each_left_of(GridPoint p, int limit, Visit visit) const {
        const std::size_t row = row_of(p.y);
        const auto begin = parts_.begin() + row_starts_[row], end = parts_.begin() + row_starts_[row + 1];
        const auto beyond = std::upper_bound(begin, end, p.x, [](int x, const Part& part) { return x < part.x0; });
        const std::size_t first = row_starts_[row];
        for (std::size_t i = beyond - parts_.begin(); i > first;) {
            if (i % block == 0 && i >= first + block && block_reaches_[i / block - 1] < limit) {
                i -= block;
            } else if (const Part& part = parts_[--i]; part.x1 >= limit) {
                limit = visit(part, limit);
            }
        }
    }

private:
    std::size_t row_of(int y) const;
    void choose_rows(std::span<const GridCorner> corners, std::span<const GridStretch> stretches);

    std::vector<int> row_bounds_;  // one more than there are rows
    std::vector<int> row_starts_;  // the same, into the parts
    std::vector<Part> parts_;
    static constexpr std::size_t block = 64;
    std::vector<int> block_reaches_;  // how far right each so many parts reach
};

// Visits every two parts of a row that may touch, until the budget for such pairs is used up.
template <class Visit>
void for_each_pair(const GridRows::Row& row, std::int64_t& budget, Visit visit) {
    for (auto part = row.parts.begin(); part != row.parts.end() && budget >= 0; ++part) {
        auto other = part + 1;
        for (; other != row.parts.end() && other->x0 <= part->x1; ++other) {
            // Edges that pass the row side by side, as in a hatching, are many and never meet.
            const bool apart = part->leaning != 0 && part->leaning == other->leaning && other->x0 > part->x0 + 2 &&
                               other->x1 > part->x1 + 2;
            if (!apart) visit(*part, *other);
        }
        budget -= other - part;
    }
}
