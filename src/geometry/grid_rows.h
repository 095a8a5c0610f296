// Finds the parts of outlines that lie near each other.
#pragma once

#include "geometry/grid.h"

// The plane in rows. Each knows the parts of stretches that it holds, from left to right.
class GridRows {
public:
    explicit GridRows(const GridLines& lines);

    struct Part {
        int x0, x1;       // what it covers inside the row, rounded outwards
        int first, last;  // corners; the outer edges may reach beyond the row
        int stretch;
    };
    struct Row {
        int y0, y1;  // without y1
        constexpr bool has(GridPoint p) const { return p.y >= y0 && p.y < y1; }
    };

    // Visits every two parts in a row that may touch: visit(row, part, part).
    template <class Visit>
    void for_each_pair(Visit visit) const {
        for (std::size_t r = 0; r + 1 < row_starts_.size(); ++r) {
            const Row row{row_bounds_[r], row_bounds_[r + 1]};
            const Part* const end = parts_.data() + row_starts_[r + 1];
            for (const Part* part = parts_.data() + row_starts_[r]; part != end; ++part)
                for (const Part* other = part + 1; other != end && other->x0 <= part->x1; ++other)
                    visit(row, *part, *other);
        }
    }

    // Visits the parts in the point's row that begin left of it, from right to left, for as long as one may reach the
    // limit. visit(part, limit) gives the new limit.
    template <class Visit>
    void for_each_left_of(GridPoint p, int limit, Visit visit) const {
        const std::size_t row = row_of(p.y);
        const auto begin = parts_.begin() + row_starts_[row], end = parts_.begin() + row_starts_[row + 1];
        auto part = std::upper_bound(begin, end, p.x, [](int x, const Part& part) { return x < part.x0; });
        while (part != begin && reaches_[static_cast<std::size_t>(--part - parts_.begin())] >= limit)
            if (part->x1 >= limit) limit = visit(*part, limit);
    }

private:
    std::size_t row_of(int y) const;
    void choose_rows(const GridLines& lines);

    std::vector<int> row_bounds_;  // one more than there are rows
    std::vector<int> row_starts_;  // the same, into the parts
    std::vector<Part> parts_;
    std::vector<int> reaches_;  // how far right a part or one before it in its row reaches
};
