#include "raster/edges.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "raster/rows.h"

namespace raster {
namespace {

// Positions have 8 bits below the pixel.
constexpr int one = 256;
constexpr std::size_t most_areas = 1 << 19;
constexpr int most_slices = 16;

int fixed(double v) { return _mm_cvtsd_si32(_mm_set_sd(v * one)); }

// A piece of an edge that stays in one pixel, so high, at the mean of the two positions whose sum is `twice_x`. The
// pixel to the right gets what is missing to the whole height.
void add_to_pixel(std::int32_t* pixel, int height, int twice_x) {
    int left = height * twice_x;
    pixel[0] += height * 2 * one - left;
    pixel[1] += left;
}

}  // namespace

Box common(Box a, Box b) {
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}

Box pixels_around(const Rect& rect) {
    auto pixel = [](double v) { return static_cast<int>(std::clamp(v, -0x1p30, 0x1p30)); };
    return {pixel(std::floor(rect.x0)), pixel(std::floor(rect.y0)), pixel(std::ceil(rect.x1)),
            pixel(std::ceil(rect.y1))};
}

bool Edges::begin(const Outline& outline, FillRule rule, Box visible) {
    if (outline.empty()) return false;
    outline_ = &outline;
    rule_ = rule;
    Rect shape = bounds(outline);
    all_ = common(pixels_around(shape), visible);
    if (all_.empty()) return false;
    clipped_ = shape.x0 < all_.x0 || shape.y0 < all_.y0 || shape.x1 > all_.x1 || shape.y1 > all_.y1;

    block_bits_ = 3;
    while (all_.width() > 64 << block_bits_) ++block_bits_;
    int block = 1 << block_bits_;
    stride_ = (all_.width() + block - 1) / block * block + 8;  // edges at the right end reach one pixel further
    box_ = all_;
    box_.y1 = all_.y0;
    return next();
}

bool Edges::next() {
    int most_rows = std::max<int>(1, most_areas / stride_);
    box_.y0 = box_.y1;
    box_.y1 = std::min(all_.y1, box_.y0 + most_rows);
    if (box_.empty()) return false;
    clipped_ = clipped_ || box_.height() < all_.height();

    std::size_t size = static_cast<std::size_t>(stride_) * box_.height() + 8;
    if (areas_.size() < size) {
        areas_.resize(size);
        coverage_.resize(size + 32);
    }
    touched_.assign(box_.height(), 0);
    trace();
    cover();
    return true;
}

void Edges::trace() {
    Point origin{1.0 * box_.x0, 1.0 * box_.y0};
    const Point* at = outline_->points().data();
    std::size_t start = 0;
    if (clipped_) {
        for (std::size_t end : outline_->ends()) {
            Point from = at[end - 1] - origin;
            for (; start < end; ++start) {
                Point to = at[start] - origin;
                add_clipped(from, to);
                from = to;
            }
        }
        return;
    }
    __m128d corner = _mm_setr_pd(origin.x, origin.y), scale = _mm_set1_pd(one);
    auto fixed_point = [&](Point p) {
        std::int64_t both =
            _mm_cvtsi128_si64(_mm_cvtpd_epi32(_mm_mul_pd(_mm_sub_pd(_mm_loadu_pd(&p.x), corner), scale)));
        return std::pair(static_cast<int>(both), static_cast<int>(both >> 32));
    };
    for (std::size_t end : outline_->ends()) {
        auto [x0, y0] = fixed_point(at[end - 1]);
        for (; start < end; ++start) {
            auto [x1, y1] = fixed_point(at[start]);
            add(x0, y0, x1, y1);
            x0 = x1, y0 = y1;
        }
    }
}

// What lies to the left of the box counts in every row that it passes, and what lies to the right in none.
void Edges::add_clipped(Point a, Point b) {
    double width = box_.width(), height = box_.height();
    if (std::max(a.y, b.y) <= 0 || std::min(a.y, b.y) >= height || std::min(a.x, b.x) >= width) return;
    auto into_rows = [&](Point p) {
        double y = std::clamp(p.y, 0.0, height);
        return y == p.y ? p : Point{a.x + (b.x - a.x) * ((y - a.y) / (b.y - a.y)), y};
    };
    Point from = into_rows(a), to = into_rows(b);
    auto height_at = [&](double x) {
        double y = a.y + (b.y - a.y) * ((x - a.x) / (b.x - a.x));
        return std::clamp(y, std::min(from.y, to.y), std::max(from.y, to.y));
    };
    if (from.x <= 0 && to.x <= 0) return add(0, fixed(from.y), 0, fixed(to.y));
    if (from.x < 0) {
        Point enters{0, height_at(0)};
        add(0, fixed(from.y), 0, fixed(enters.y));
        from = enters;
    } else if (from.x > width) {
        from = {width, height_at(width)};
    }
    if (to.x < 0) {
        Point leaves{0, height_at(0)};
        add(0, fixed(leaves.y), 0, fixed(to.y));
        to = leaves;
    } else if (to.x > width) {
        to = {width, height_at(width)};
    }
    add(fixed(from.x), fixed(from.y), fixed(to.x), fixed(to.y));
}

inline void Edges::mark(int row, int from, int to) {
    int first = std::min(from >> block_bits_, 63), last = std::min(to >> block_bits_, 63);
    touched_[row] |= (std::uint64_t{2} << last) - (std::uint64_t{1} << first);
}

inline void Edges::add(int x0, int y0, int x1, int y1) {
    if (y0 == y1) return;
    int direction = 1;
    if (y0 > y1) {
        std::swap(x0, x1);
        std::swap(y0, y1);
        direction = -1;
    }
    int row = y0 / one, last = (y1 - 1) / one;
    if (x0 == x1) {  // the same pixel in every row
        int pixel = x0 / one, twice_x = 2 * (x0 % one);
        for (int y = y0; y < y1; ++row) {
            int end = std::min((row + 1) * one, y1);
            add_to_pixel(areas(row) + pixel, direction * (end - y), twice_x);
            mark(row, pixel, pixel + 1);
            y = end;
        }
        return;
    }
    float right_per_down = static_cast<float>(x1 - x0) / static_cast<float>(y1 - y0);
    float down_per_right = static_cast<float>(direction * (y1 - y0)) / static_cast<float>(std::abs(x1 - x0));
    int x = x0, y = y0;
    for (; row < last; ++row) {
        int end = (row + 1) * one, next = x0 + static_cast<int>(right_per_down * static_cast<float>(end - y0));
        add_in_row(row, x, next, direction * (end - y), down_per_right);
        x = next, y = end;
    }
    add_in_row(row, x, x1, direction * (y1 - y), down_per_right);
}

// `height_per_x` is the same for all rows of an edge, so that it is worked out once.
inline void Edges::add_in_row(int row, int from, int to, int height, float height_per_x) {
    int left = std::min(from, to), right = std::max(from, to);
    int first = left / one, last = right / one, left_part = left % one, right_part = right % one;
    mark(row, first, last + 1);
    std::int32_t* pixel = areas(row) + first;
    int run = one - left_part;
    if (last - first <= 1) [[likely]] {  // one pixel or two, told apart without a jump
        int two = -(last - first);
        int first_height = height + ((static_cast<int>(height_per_x * static_cast<float>(run)) - height) & two);
        int second_height = height - first_height;
        int first_left = first_height * (left_part + (two ? one : right_part)),
            second_left = second_height * right_part;
        pixel[0] += first_height * 2 * one - first_left;
        pixel[1] += first_left + second_height * 2 * one - second_left;
        pixel[2] += second_left;
        return;
    }
    int done = static_cast<int>(height_per_x * static_cast<float>(run));
    add_to_pixel(pixel, done, left_part + one);
    for (int i = first + 1; i < last; ++i) {
        run += one;
        int next = static_cast<int>(height_per_x * static_cast<float>(run));
        add_to_pixel(++pixel, next - done, one);
        done = next;
    }
    add_to_pixel(pixel + 1, height - done, right_part);
}

void Edges::cover() {
    const Rows& work = rows();
    int width = stride_ - 8, height = box_.height(), all = 0;
    bool even_odd = rule_ == FillRule::even_odd;
    windings_.assign(height + 2, 0);  // with an empty row above and below
    for (int row = 0; row < height; ++row) {
        if (!touched_[row]) continue;
        windings_[row + 1] = static_cast<std::uint8_t>(
            work.cover(areas(row), touched_[row], 1 << block_bits_, width, even_odd, coverage(row)));
        areas(row)[width] = 0;
        all |= windings_[row + 1];
    }
    // Areas tell the coverage only while a pixel holds one winding beside the outside.
    auto is_mixed = [&](int windings) {
        return (windings & positive && windings & negative) || windings & (even_odd ? above_one : steep);
    };
    if (!is_mixed(all)) return;
    mixed_rows_.clear();
    for (int row = 0; row < height; ++row) {
        if (is_mixed(windings_[row] | windings_[row + 1] | windings_[row + 2])) mixed_rows_.push_back(row);
    }
    repair();
}

// Cuts these rows into slices in which no line begins, ends or crosses another. There only those edges count at which
// the shape begins or ends.
void Edges::repair() {
    sort_lines_by_row();
    for (std::size_t i = 0; i < mixed_rows_.size(); ++i) {
        int row = mixed_rows_[i];
        std::span<Line> lines{lines_.data() + first_line_[i], lines_.data() + first_line_[i + 1]};
        std::ranges::sort(lines, {}, &Line::x);  // so that the crossings are nearly sorted
        cuts_.assign({-0.5f, 0.5f});
        for (const Line& line : lines)
            for (float end : {line.top, line.bottom})
                if (end > -0.5f && end < 0.5f && cuts_.size() <= most_slices) cuts_.push_back(end);
        if (cuts_.size() > most_slices) {
            cuts_.clear();
            for (int cut = 0; cut <= most_slices; ++cut) cuts_.push_back(1.0f * cut / most_slices - 0.5f);
        }
        std::ranges::sort(cuts_);
        touched_[row] = 0;
        for (std::size_t cut = 1; cut < cuts_.size(); ++cut)
            if (cuts_[cut] > cuts_[cut - 1]) add_slice(row, lines, cuts_[cut - 1], cuts_[cut]);
        rows().cover(areas(row), touched_[row], 1 << block_bits_, stride_ - 8, false, coverage(row));
        areas(row)[stride_ - 8] = 0;
    }
}

void Edges::add_slice(int row, std::span<const Line> lines, float top, float bottom) {
    float middle = (top + bottom) / 2;
    crossings_.clear();
    std::size_t moves = 0, most_moves = 16 * lines.size();
    auto is_left = [](const Crossing& a, const Crossing& b) { return a.top + a.bottom < b.top + b.bottom; };
    for (const Line& line : lines) {
        if (line.top > middle || line.bottom <= middle) continue;
        Crossing crossing{line.x + top * line.right_per_down, line.x + bottom * line.right_per_down, line.direction};
        std::size_t at = crossings_.size();
        crossings_.push_back(crossing);
        if (moves > most_moves) continue;
        for (; at && is_left(crossing, crossings_[at - 1]); --at, ++moves) crossings_[at] = crossings_[at - 1];
        crossings_[at] = crossing;
    }
    if (moves > most_moves) std::ranges::sort(crossings_, is_left);

    // Where two lines cross, the slice is cut once more, unless it is very thin.
    constexpr float little = 1.0f / one;
    bool crossed = false;
    for (std::size_t i = 1; i < crossings_.size() && !crossed; ++i) {
        float above = crossings_[i].top - crossings_[i - 1].top,
              below = crossings_[i].bottom - crossings_[i - 1].bottom;
        crossed = above < -little || below < -little;
        if (!crossed || bottom - top <= 1.0f / most_slices) continue;
        float meet = std::round((top + (bottom - top) * (above / (above - below))) * one) / one;
        float cut = std::clamp(meet, top + little, bottom - little);
        add_slice(row, lines, top, cut);
        add_slice(row, lines, cut, bottom);
        return;
    }
    bool even_odd = rule_ == FillRule::even_odd;
    double y0 = row + 0.5 + top, y1 = row + 0.5 + bottom;
    int winding = 0;
    for (const Crossing& crossing : crossings_) {
        int before = even_odd ? winding & 1 : winding;
        winding += crossing.direction;
        int after = even_odd ? winding & 1 : winding;
        if ((before != 0) == (after != 0)) continue;
        Point upper{crossing.top, y0}, lower{crossing.bottom, y1};
        if (crossed) upper.x = lower.x = (upper.x + lower.x) / 2;
        after ? add_clipped(upper, lower) : add_clipped(lower, upper);
    }
}

// Collects the lines that reach the mixed rows: counts them first, then puts each in its place.
void Edges::sort_lines_by_row() {
    int height = box_.height();
    // For each row the first mixed one from there on.
    next_mixed_.resize(height + 2);
    for (int row = 0, next = 0; row < height + 2; ++row) {
        next_mixed_[row] = next;
        if (next < static_cast<int>(mixed_rows_.size()) && mixed_rows_[next] == row) ++next;
    }
    auto each_line = [&](auto take) {  // take(from, to, first mixed row, behind the last one)
        std::size_t at = 0;
        Point origin{1.0 * box_.x0, 1.0 * box_.y0};
        for (std::size_t end : outline_->ends()) {
            Point from = outline_->points()[end - 1] - origin;
            for (; at < end; ++at) {
                Point to = outline_->points()[at] - origin;
                double top = std::min(from.y, to.y), bottom = std::max(from.y, to.y);
                if (bottom > 0 && top < height) {
                    int first = next_mixed_[static_cast<int>(std::max(top, 0.0))];
                    int behind = next_mixed_[static_cast<int>(std::min(bottom, 1.0 * height)) + 1];
                    if (first < behind) take(from, to, first, behind);
                }
                from = to;
            }
        }
    };
    first_line_.assign(mixed_rows_.size() + 2, 0);
    each_line([&](Point, Point, int first, int behind) {
        for (; first < behind; ++first) ++first_line_[first + 2];
    });
    for (std::size_t i = 2; i < first_line_.size(); ++i) first_line_[i] += first_line_[i - 1];
    lines_.resize(first_line_.back());
    each_line([&](Point from, Point to, int first, int behind) {
        int direction = from.y < to.y ? 1 : -1;
        if (from.y > to.y) std::swap(from, to);
        double right_per_down = to.y > from.y ? (to.x - from.x) / (to.y - from.y) : 0;
        for (; first < behind; ++first) {
            double middle = mixed_rows_[first] + 0.5;
            lines_[first_line_[first + 1]++] = {static_cast<float>(from.x + (middle - from.y) * right_per_down),
                                                static_cast<float>(right_per_down), static_cast<float>(from.y - middle),
                                                static_cast<float>(to.y - middle), direction};
        }
    });
}

}  // namespace raster
