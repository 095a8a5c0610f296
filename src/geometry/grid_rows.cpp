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
    return static_cast<std::size_t>(
        std::upper_bound(row_bounds_.begin() + 1, row_bounds_.end() - 1, y) - row_bounds_.begin() - 1);
}

// Rows are low where much is drawn, and about as high as the stretches there.
void GridRows::choose_rows(std::span<const GridCorner> corners, std::span<const GridStretch> stretches) {
    const std::size_t step = stretches.size() / 1024 + 1;
    std::vector<double> heights;
    for (std::size_t i = 0; i < stretches.size(); i += step) {
        const double start = corners[stretches[i].first].at.y, end = corners[stretches[i].last].at.y;
        const double way = std::fmod(static_cast<double>(heights.size()) * 0.618034, 1);  // evenly spread
        heights.push_back(std::lerp(start, end, way));
    }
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
        if (const int y = static_cast<int>(heights[i * heights.size() / rows]); y > row_bounds_.back())
            row_bounds_.push_back(y);
    row_bounds_.push_back(largest_grid_coordinate + 1);
}

GridRows::GridRows(std::span<const GridCorner> corners, std::span<const GridStretch> stretches) {
    choose_rows(corners, stretches);
    const std::size_t rows = row_bounds_.size() - 1;
    // Count the parts of each row first, so that each finds its place at once.
    row_starts_.resize(rows + 1);
    std::vector<int> change(rows + 1);
    for (const GridStretch& stretch : stretches) {
        const std::size_t a = row_of(corners[stretch.first].at.y), b = row_of(corners[stretch.last].at.y);
        const auto [low, high] = std::minmax(a, b);
        ++change[low];
        --change[high + 1];
    }
    for (std::size_t row = 0, count = 0; row != rows; ++row) {
        count += change[row];
        row_starts_[row + 1] = row_starts_[row] + static_cast<int>(count);
    }
    parts_.resize(row_starts_.back());
    std::vector<int> next_part(row_starts_.begin(), row_starts_.end() - 1);

    for (const GridStretch& stretch : stretches) {
        const std::size_t last_row = row_of(corners[stretch.last].at.y);
        const bool rising = corners[stretch.last].at.y > corners[stretch.first].at.y;
        std::size_t row = row_of(corners[stretch.first].at.y);
        int first = stretch.first;
        double x = corners[first].at.x;
        const auto place = [&](int last, double next_x) {
            const auto [left, right] = std::minmax(x, next_x);
            const auto is_outside = [&](int corner) {
                const int y = corners[corner].at.y;
                return y < row_bounds_[row] || y >= row_bounds_[row + 1];
            };
            const bool passes = last - first == 1 && is_outside(first) && is_outside(last);
            const int leaning = (next_x > x) == rising ? 1 : -1;
            parts_[next_part[row]++] = {
                .x0 = static_cast<int>(left) - 1,
                .x1 = static_cast<int>(right) + 1,
                .first = first,
                .last = last,
                .stretch = static_cast<int>(&stretch - stretches.data()),
                .leaning = passes ? leaning : 0};
        };
        while (row != last_row) {
            // Up to the edge that leaves the row. Rows overlap by a step, as an edge may pass a point half a step away.
            const int inside = rising ? row_bounds_[row + 1] - 1 : row_bounds_[row];
            const int outside = inside + (rising ? 1 : -1);
            int last = first + 1;
            while (rising ? corners[last].at.y < outside : corners[last].at.y > outside) ++last;
            const GridPoint a = corners[last - 1].at, b = corners[last].at;
            place(last, x_at(a, b, outside));
            x = x_at(a, b, inside);
            first = last - 1;
            row += rising ? 1 : -1;
        }
        place(stretch.last, corners[stretch.last].at.x);
    }

    for (std::size_t row = 0; row != rows; ++row)
        std::sort(parts_.begin() + row_starts_[row], parts_.begin() + row_starts_[row + 1],
                  [](const Part& a, const Part& b) { return a.x0 != b.x0 ? a.x0 < b.x0 : a.first < b.first; });
    block_reaches_.resize(parts_.size() / block + 1, -2 * largest_grid_coordinate);
    for (std::size_t i = 0; i != parts_.size(); ++i) {
        int& reach = block_reaches_[i / block];
        reach = std::max(reach, parts_[i].x1);
    }
}
