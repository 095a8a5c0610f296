#include "raster/edges.h"

#include <algorithm>
#include <cmath>

#include "raster/areas.h"

namespace raster {
namespace {

constexpr std::size_t most_areas = 1 << 19;

}  // namespace

Box common(Box a, Box b) {
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}

Box pixels_around(const Rect& rect) {
    auto pixel = [](double v) { return static_cast<int>(std::clamp(v, -0x1p30, 0x1p30)); };
    return {
        pixel(std::floor(rect.x0)), pixel(std::floor(rect.y0)), pixel(std::ceil(rect.x1)), pixel(std::ceil(rect.y1))};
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
    constexpr int spare = 8;  // pixels behind each row, which edges at its end may touch
    while (all_.width() + spare > 64 << band_.block_bits) ++band_.block_bits;
    int block = 1 << band_.block_bits;
    band_.width = (all_.width() + block - 1) / block * block;
    band_.stride = band_.width + spare;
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
