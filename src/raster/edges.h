// Polygons to coverage, row by row.
#pragma once

#include <cstdint>
#include <vector>

#include "raster/outline.h"

namespace raster {

// Whole pixels, without those at x1 and y1.
struct Box {
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    int width() const { return x1 - x0; }
    int height() const { return y1 - y0; }
    bool empty() const { return x0 >= x1 || y0 >= y1; }
};
Box common(Box a, Box b);
// The pixels that the rectangle touches, within ±2^30.
Box pixels_around(const Rect& rect);

// Edges add the areas to their left, in every row that they cross; running sums of these are the coverage. The sums are
// whole numbers, so that closed polygons end with exactly nothing.
class Edges {
public:
    // Begins with the shape's first rows within `visible`. False when there is nothing to see.
    bool begin(const Outline& outline, FillRule rule, Box visible);
    // Goes on with further rows, where they are too many for one go.
    bool next();

    // The rows that are ready now.
    Box box() const { return box_; }
    // A part of a row. Its coverage is null where all is covered, and can be read in eights.
    template <class Take>  // take(x, y, count, coverage)
    void each_part(Take take);

private:
    // The part of an edge that may cross a row to repair. Heights count from the middle of the row.
    struct Line {
        float x, right_per_down;  // x: in the middle
        float top, bottom;
        int direction;
    };
    struct Crossing {
        float top, bottom;  // where the line enters and leaves a slice of a row
        int direction;
    };

    void trace();
    void add_clipped(Point from, Point to);
    void add(int x0, int y0, int x1, int y1);
    void add_in_row(int row, int from, int to, int height, float height_per_x);
    void mark(int row, int from, int to);
    void cover();
    void repair();
    void add_slice(int row, std::span<const Line> lines, float top, float bottom);
    void sort_lines_by_row();

    std::uint8_t* coverage(int row) { return coverage_.data() + static_cast<std::size_t>(row) * stride_; }
    std::int32_t* areas(int row) { return areas_.data() + static_cast<std::size_t>(row) * stride_; }

    const Outline* outline_ = nullptr;
    FillRule rule_ = FillRule::non_zero;
    Box all_, box_;
    bool clipped_ = false;
    int stride_ = 0, block_bits_ = 3;
    std::vector<std::int32_t> areas_;     // nothing but zeros between two shapes
    std::vector<std::uint64_t> touched_;  // for each row the blocks of pixels that edges went through
    std::vector<std::uint8_t> coverage_;  // filled where touched; goes on as it ended until the next touched block

    // For the rows to repair.
    std::vector<std::uint8_t> windings_;
    std::vector<int> mixed_rows_, next_mixed_;
    std::vector<std::size_t> first_line_;
    std::vector<Line> lines_;
    std::vector<Crossing> crossings_;
    std::vector<float> cuts_;
};

template <class Take>
void Edges::each_part(Take take) {
    int width = box_.width();
    for (int row = 0; row < box_.height(); ++row) {
        std::uint64_t touched = touched_[row];
        std::uint8_t* covered = coverage(row);
        int y = box_.y0 + row, x = 0;
        std::uint8_t level = 0;
        while (x < width) {
            int start = x;
            // As many blocks as follow each other with anything to show.
            int edge = touched ? __builtin_ctzll(touched) << block_bits_ : width;
            if (edge > x && (level == 0 || level == 255)) {
                x = std::min(edge, width);
                if (level) take(box_.x0 + start, y, x - start, static_cast<const std::uint8_t*>(nullptr));
                continue;
            }
            while (x < width) {
                edge = touched ? __builtin_ctzll(touched) << block_bits_ : width;
                if (edge > x) {
                    if (level == 0 || level == 255) break;
                    edge = std::min(edge, width);
                    std::fill(covered + x, covered + edge, level);
                    x = edge;
                } else {
                    x += 1 << block_bits_;
                    touched &= touched - 1;
                    level = covered[x - 1];
                }
            }
            x = std::min(x, width);
            take(box_.x0 + start, y, x - start, static_cast<const std::uint8_t*>(covered + start));
        }
    }
}

}  // namespace raster
