#include "raster/edges.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "raster/rows.h"

namespace raster {
namespace {

constexpr int one = one_pixel;
constexpr int whole_part(int position) { return position >> 8; }
constexpr int small_part(int position) { return position & 255; }
constexpr std::size_t most_areas = 1 << 19;

int fixed(double v) { return _mm_cvtsd_si32(_mm_set_sd(v * one)); }

// A piece of an edge that stays in one pixel, so high, at the mean of the two positions whose sum is `twice_x`. The
// pixel to the right gets what is missing to the whole height.
void add_to_pixel(std::uint32_t* pixel, int height, int twice_x) {
    int left = height * twice_x;
    pixel[0] += height * 2 * one - left;
    pixel[1] += left;
}

// Adds edges to a band. A copy on the stack, so that writing an area changes nothing else in sight.
struct Areas {
    std::uint32_t* areas;  // unsigned, for shapes that lie over themselves thousands of times
    std::uint64_t* touched;
    std::ptrdiff_t stride;
    int block_bits;

    explicit Areas(const Band& band)
        : areas(reinterpret_cast<std::uint32_t*>(band.areas)),
          touched(band.touched),
          stride(band.stride),
          block_bits(band.block_bits) {}

    [[gnu::always_inline]] void add(int x0, int y0, int x1, int y1) const {
        if (y0 == y1) return;
        int direction = 1;
        if (y0 > y1) {
            std::swap(x0, x1);
            std::swap(y0, y1);
            direction = -1;
        }
        int row = whole_part(y0), last = whole_part(y1 - 1);
        std::uint32_t* to = areas + row * stride;
        if (x0 == x1) return add_upright(x0, y0, y1, direction);
        float right_per_down = static_cast<float>(x1 - x0) / static_cast<float>(y1 - y0);
        float down_per_right = static_cast<float>(direction * (y1 - y0)) / static_cast<float>(std::abs(x1 - x0));
        int x = x0, y = y0;
        for (; row < last; ++row, to += stride) {
            int end = (row + 1) * one, next = x0 + static_cast<int>(right_per_down * static_cast<float>(end - y0));
            add_in_row(to, touched[row], x, next, direction * (end - y), down_per_right);
            x = next, y = end;
        }
        add_in_row(to, touched[row], x, x1, direction * (y1 - y), down_per_right);
    }

    // The same pixel in every row.
    void add_upright(int x, int y0, int y1, int direction) const {
        int pixel = whole_part(x), twice_x = 2 * small_part(x), row = whole_part(y0);
        for (int y = y0; y < y1; ++row) {
            int end = std::min((row + 1) * one, y1);
            add_to_pixel(areas + row * stride + pixel, direction * (end - y), twice_x);
            touched[row] |= block(pixel) | block(pixel + 1);
            y = end;
        }
    }

    // `height_per_x` is the same for all rows of an edge, so that it is worked out once.
    [[gnu::always_inline]] void add_in_row(std::uint32_t* row, std::uint64_t& touched, int from, int to, int height,
                                           float height_per_x) const {
        int left = std::min(from, to), right = std::max(from, to);
        int first = whole_part(left), last = whole_part(right);
        int left_part = small_part(left), right_part = small_part(right);
        std::uint32_t* pixel = row + first;
        int run = one - left_part;
        if (last - first <= 1) [[likely]] {  // one pixel or two, told apart without a jump
            touched |= block(first) | block(last + 1);
            int two = -(last - first);
            int first_height = height + ((static_cast<int>(height_per_x * static_cast<float>(run)) - height) & two);
            int second_height = height - first_height;
            int first_left = first_height * (left_part + right_part + ((one - right_part) & two));
            int second_left = second_height * right_part;
            pixel[0] += first_height * 2 * one - first_left;
            pixel[1] += first_left + second_height * 2 * one - second_left;
            pixel[2] += second_left;
            return;
        }
        touched |= 2 * block(last + 1) - block(first);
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

    std::uint64_t block(int pixel) const { return std::uint64_t{1} << (pixel >> block_bits); }
};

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
    visible_ = common(pixels_around(shape), visible);
    if (visible_.empty()) return false;
    // What shows at the border depends on the next pixels too: see `mixed_pixels`.
    all_ = common(pixels_around(shape), {visible.x0 - 1, visible.y0 - 1, visible.x1 + 1, visible.y1 + 1});

    band_.block_bits = 3;
    while (all_.width() + 2 > 64 << band_.block_bits) ++band_.block_bits;
    int block = 1 << band_.block_bits;
    band_.width = (all_.width() + block - 1) / block * block;
    band_.stride = band_.width + 8;
    box_ = all_;
    box_.y1 = all_.y0;
    return next();
}

bool Edges::next() {
    int most_rows = static_cast<int>(std::max<std::ptrdiff_t>(1, most_areas / band_.stride));
    box_.y0 = box_.y1;
    box_.y1 = std::min(all_.y1, box_.y0 + most_rows);
    if (box_.empty()) return false;

    std::size_t size = static_cast<std::size_t>(band_.stride) * box_.height() + 8;
    if (areas_.size() < size) {
        areas_.resize(size);
        coverage_.resize(size + 32);
        windings_.resize(size / 8 + 1);
    }
    touched_.assign(box_.height(), 0);
    met_.resize(box_.height() + 1);
    band_.areas = areas_.data();
    band_.touched = touched_.data();
    band_.coverage = coverage_.data();
    band_.windings = windings_.data();
    band_.met = met_.data();
    left_ = 0;
    right_ = box_.width();
    trace();
    int met = rows().cover(band_, 0, box_.height(), rule_ == FillRule::even_odd);
    if (may_be_mixed(met)) repair_overlaps();
    return true;
}

void Edges::trace() {
    Areas areas(band_);
    Point origin{1.0 * box_.x0, 1.0 * box_.y0};
    __m128d corner = _mm_setr_pd(origin.x, origin.y), scale = _mm_set1_pd(one);
    unsigned width = box_.width() * one, height = box_.height() * one;
    struct Place {
        int x, y;
        bool within;
    };
    auto place = [&](Point p) {  // beyond the range of numbers, there are none within the box
        __m128i fixed = _mm_cvtpd_epi32(_mm_mul_pd(_mm_sub_pd(_mm_loadu_pd(&p.x), corner), scale));
        std::int64_t both = _mm_cvtsi128_si64(fixed);
        int x = static_cast<int>(both), y = static_cast<int>(both >> 32);
        return Place{x, y, static_cast<unsigned>(x) <= width && static_cast<unsigned>(y) <= height};
    };
    const Point* points = outline_->points().data();
    std::size_t i = 0;
    for (std::size_t end : outline_->ends()) {
        const Point* before = points + end - 1;
        Place from = place(*before);
        for (; i < end; ++i) {
            Place to = place(points[i]);
            if (from.within && to.within)
                areas.add(from.x, from.y, to.x, to.y);
            else
                add_clipped(*before - origin, points[i] - origin);
            before = points + i;
            from = to;
        }
    }
}

// What lies to the left counts in every row that it passes, and what lies to the right in none.
void Edges::add_clipped(Point a, Point b) {
    Areas areas(band_);
    double height = box_.height();
    if (std::max(a.y, b.y) <= 0 || std::min(a.y, b.y) >= height || std::min(a.x, b.x) >= right_) return;
    auto into_rows = [&](Point p) {
        double y = std::clamp(p.y, 0.0, height);
        return y == p.y ? p : Point{a.x + (b.x - a.x) * ((y - a.y) / (b.y - a.y)), y};
    };
    Point from = into_rows(a), to = into_rows(b);
    auto at_column = [&](double x) {
        double y = a.y + (b.y - a.y) * ((x - a.x) / (b.x - a.x));
        return Point{x, std::clamp(y, std::min(from.y, to.y), std::max(from.y, to.y))};
    };
    auto add_left = [&](double y0, double y1) {
        int top = fixed(std::min(y0, y1)), bottom = fixed(std::max(y0, y1));
        areas.add_upright(fixed(left_), top, bottom, y0 < y1 ? 1 : -1);
    };
    if (from.x <= left_ && to.x <= left_) return add_left(from.y, to.y);
    if (from.x < left_) {
        Point enters = at_column(left_);
        add_left(from.y, enters.y);
        from = enters;
    } else if (from.x > right_) {
        from = at_column(right_);
    }
    double end = to.y;
    bool leaves = to.x < left_;
    if (leaves)
        to = at_column(left_);
    else if (to.x > right_)
        to = at_column(right_);
    areas.add(fixed(from.x), fixed(from.y), fixed(to.x), fixed(to.y));
    if (leaves) add_left(to.y, end);
}

}  // namespace raster
