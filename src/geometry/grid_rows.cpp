#include "geometry/grid_rows.h"

#include <cmath>

namespace {

// Where an edge passes a height, or ends before it.
double x_at(GridPoint a, GridPoint b, int y) {
    const double t = static_cast<double>(y - a.y) / static_cast<double>(b.y - a.y);
    return a.x + (b.x - a.x) * std::clamp(t, 0.0, 1.0);
}

}  // namespace

std::size_t GridRows::row_of(int y) const {
    return static_cast<std::size_t>(std::upper_bound(row_bounds_.begin() + 1, row_bounds_.end() - 1, y) -
                                    row_bounds_.begin() - 1);
}

// Rows are low where much is drawn, and about as high as the stretches there.
void GridRows::choose_rows(const GridLines& lines) {
    const auto& [corners, stretches] = lines;
    const std::size_t step = stretches.size() / 1024 + 1;
    std::vector<int> heights;
    for (std::size_t i = 0; i < stretches.size(); i += step) heights.push_back(corners[stretches[i].first].at.y);
    std::sort(heights.begin(), heights.end());
    const auto rank = [&](int corner) {
        return std::lower_bound(heights.begin(), heights.end(), corners[corner].at.y) - heights.begin();
    };
    double spanned = 0;
    for (std::size_t i = 0; i < stretches.size(); i += step)
        spanned += static_cast<double>(std::abs(rank(stretches[i].last) - rank(stretches[i].first)));

    const double samples = static_cast<double>(heights.size());
    const double fitting = samples * samples / (spanned + 1),
                 least = std::sqrt(static_cast<double>(stretches.size())) / 4;
    const std::size_t rows = static_cast<std::size_t>(std::clamp(std::max(fitting, least), 1.0, samples));
    row_bounds_.push_back(-largest_grid_coordinate);
    for (std::size_t i = 1; i < rows; ++i)
        if (const int y = heights[i * heights.size() / rows]; y > row_bounds_.back()) row_bounds_.push_back(y);
    row_bounds_.push_back(largest_grid_coordinate + 1);
}

GridRows::GridRows(const GridLines& lines) {
    choose_rows(lines);
    struct Placed {
        std::size_t row;
        Part part;
    };
    std::vector<Placed> placed;
    const auto& corners = lines.corners;
    for (const GridStretch& stretch : lines.stretches) {
        const auto place = [&](std::size_t row, double x, double other_x, int first, int last) {
            const auto [left, right] = std::minmax(x, other_x);
            const int index = static_cast<int>(&stretch - lines.stretches.data());
            placed.push_back({row, {static_cast<int>(left) - 1, static_cast<int>(right) + 1, first, last, index}});
        };
        const std::size_t last_row = row_of(corners[stretch.last].at.y);
        const bool rising = corners[stretch.last].at.y > corners[stretch.first].at.y;
        std::size_t row = row_of(corners[stretch.first].at.y);
        int first = stretch.first;
        double x = corners[first].at.x;
        while (row != last_row) {
            // Up to the edge that leaves the row. Rows overlap by a step, as an edge may pass a point half a step away.
            const int inside = rising ? row_bounds_[row + 1] - 1 : row_bounds_[row],
                      outside = inside + (rising ? 1 : -1);
            int last = first + 1;
            while (rising ? corners[last].at.y < outside : corners[last].at.y > outside) ++last;
            const GridPoint a = corners[last - 1].at, b = corners[last].at;
            place(row, x, x_at(a, b, outside), first, last);
            x = x_at(a, b, inside);
            first = last - 1;
            rising ? ++row : --row;
        }
        place(row, x, corners[stretch.last].at.x, first, stretch.last);
    }

    std::sort(placed.begin(), placed.end(), [](const Placed& a, const Placed& b) {
        return a.row != b.row           ? a.row < b.row
               : a.part.x0 != b.part.x0 ? a.part.x0 < b.part.x0
                                        : a.part.first < b.part.first;
    });
    parts_.reserve(placed.size());
    reaches_.reserve(placed.size());
    row_starts_.reserve(row_bounds_.size());
    for (const auto& [row, part] : placed) {
        const bool first_in_row = row >= row_starts_.size();
        while (row >= row_starts_.size()) row_starts_.push_back(static_cast<int>(parts_.size()));
        reaches_.push_back(first_in_row ? part.x1 : std::max(reaches_.back(), part.x1));
        parts_.push_back(part);
    }
    row_starts_.resize(row_bounds_.size(), static_cast<int>(parts_.size()));
}
