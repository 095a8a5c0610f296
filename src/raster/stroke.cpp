#include "raster/stroke.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace raster {
namespace {

// Lines shorter than this have no direction.
constexpr double shortest = 1e-5;
constexpr double most_dashes = 1'000'000;

Point turned(Point p) { return {p.y, -p.x}; }

// Whether circles stay circles.
bool keeps_circles(const Transform& t) {
    double x = t.a * t.a + t.b * t.b, y = t.c * t.c + t.d * t.d;
    return std::abs(x - y) <= 1e-9 * (x + y) && std::abs(t.a * t.c + t.b * t.d) <= 1e-9 * (x + y);
}

}  // namespace

void Stroker::outline(Shape shape, const StrokeStyle& style, const Rect& near, Outline& result) {
    out_ = &result;
    join_ = style.join;
    miter_limit_ = std::max(style.miter_limit, 1.0);
    start_cap_ = style.start_cap;
    end_cap_ = style.end_cap;
    for (const Piece& piece : shape) {
        const Transform& t = piece.to_pixels;
        double scale = std::sqrt(std::abs(t.determinant()));
        half_ = style.width / 2 * scale;
        if (!(half_ > 0) || !(half_ < 1e9)) continue;
        // A slanted pen draws in coordinates where it is round; `slant` leads from there to the pixels.
        bool slanted = !keeps_circles(t);
        Transform slant{t.a / scale, t.b / scale, t.c / scale, t.d / scale, 0, 0};
        flat_direction_ = slanted ? Point{1, 0} : Point{slant.a, slant.b};

        double stretch = slanted ? std::hypot(slant.a, slant.b, std::hypot(slant.c, slant.d)) : 1;
        double reach = half_ * stretch * (join_ == StrokeJoin::miter ? std::max(miter_limit_, 1.5) : 1.5) + 2;
        near_ = grown(near, reach);
        lines_.clear();
        // Dashes need the length of all that comes before them.
        Rect curves = style.dashes.empty() ? near_ : Rect{-1e13, -1e13, 1e13, 1e13};
        flatten({&piece, 1}, curves, half_ * stretch, lines_);
        if (slanted) {
            Transform back = *inverse(slant);
            for (Point& p : lines_.points()) p = back * p;
            near_ = transformed(back, near_);
        }

        std::size_t first_out = result.points().size(), start = 0;
        for (const Contour& contour : lines_.contours) {
            std::span<const Point> points = lines_.points().subspan(start, contour.end - start);
            start = contour.end;
            style.dashes.empty() ? line(points, contour.closed) : dashed(points, contour.closed, style);
        }
        if (slanted)
            for (Point& p : result.points().subspan(first_out)) p = slant * p;
    }
}

void Stroker::dashed(std::span<const Point> points, bool closed, const StrokeStyle& style) {
    const std::vector<double>& dashes = style.dashes;
    double scale = 2 * half_ / style.width, pattern = 0, length = 0;
    for (double dash : dashes) pattern += std::max(dash, 0.0) * scale;
    for (std::size_t i = 1; i < points.size(); ++i) length += distance(points[i - 1], points[i]);
    if (closed) length += distance(points.back(), points.front());
    if (!(pattern > 0) || !(length / pattern * dashes.size() < most_dashes)) return line(points, closed);

    // Where in the pattern the line starts.
    double left = std::fmod(style.dash_offset * scale, pattern);
    if (!std::isfinite(left)) left = 0;
    if (left < 0) left += pattern;
    std::size_t at = 0;
    while (left >= std::max(dashes[at], 0.0) * scale) {
        left -= std::max(dashes[at], 0.0) * scale;
        at = (at + 1) % dashes.size();
        if (at == 0 && left <= 0) break;
    }
    left = std::max(dashes[at], 0.0) * scale - left;

    bool drawn = at % 2 == 0, first = closed && drawn;
    first_dash_.clear();
    dash_.clear();
    if (drawn) dash_.push_back(points[0]);
    Point direction = flat_direction_;
    auto end_dash = [&] {
        if (first)
            first_dash_ = dash_;  // the last dash may run into it
        else if (dash_.size() == 1)
            dot(dash_[0], direction);
        else
            line(dash_, false);
        first = false;
        dash_.clear();
    };
    std::size_t count = points.size() + closed;
    for (std::size_t i = 1; i < count; ++i) {
        Point from = points[i - 1], to = points[i % points.size()];
        double whole = distance(from, to), done = 0;
        if (!(whole > 0)) continue;
        direction = (to - from) / whole;
        while (whole - done >= left) {
            done += left;
            Point edge = lerp(from, to, std::min(done / whole, 1.0));
            if (drawn) {
                if (left > 0 || dash_.empty()) dash_.push_back(edge);
                end_dash();
            } else {
                dash_.push_back(edge);
            }
            drawn = !drawn;
            at = (at + 1) % dashes.size();
            left = std::max(dashes[at], 0.0) * scale;
        }
        left -= whole - done;
        if (drawn) dash_.push_back(to);
    }
    if (first) return line(points, true);  // one dash that never ended
    if (!drawn) dash_.clear();
    dash_.insert(dash_.end(), first_dash_.begin(), first_dash_.end());
    if (!dash_.empty()) line(dash_, false);
}

void Stroker::line(std::span<const Point> given, bool closed) {
    if (!closed && given.size() == 1) return;  // a move alone
    points_.clear();
    Rect room{given[0].x, given[0].y, given[0].x, given[0].y};
    for (Point p : given) {
        if (!points_.empty() && std::abs(p.x - points_.back().x) + std::abs(p.y - points_.back().y) < shortest)
            continue;
        points_.push_back(p);
        room = {std::min(room.x0, p.x), std::min(room.y0, p.y), std::max(room.x1, p.x), std::max(room.y1, p.y)};
    }
    if (!touch(room, near_)) return;
    if (closed && points_.size() > 1 && distance(points_.front(), points_.back()) < shortest) points_.pop_back();
    std::size_t count = points_.size();
    if (count == 1) return dot(points_[0], flat_direction_);

    sides_.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        Point along = points_[i + 1 == count ? 0 : i + 1] - points_[i];
        double length = std::sqrt(::dot(along, along));
        sides_[i] = {turned(along) / length, length};
    }
    left_.clear();
    if (closed) {
        for (std::size_t i = 0; i < count; ++i) join(points_[i], sides_[i ? i - 1 : count - 1], sides_[i]);
        out_->end_contour(true);
    } else {
        Point start = sides_[0].normal, end = sides_[count - 2].normal;
        cap(points_[0], -start, start_cap_);
        for (std::size_t i = 1; i + 1 < count; ++i) join(points_[i], sides_[i - 1], sides_[i]);
        cap(points_.back(), end, end_cap_);
    }
    std::reverse_copy(left_.begin(), left_.end(), out_->room(left_.size()));
    out_->end_contour(true);
}

void Stroker::dot(Point at, Point direction) {
    if (start_cap_ == StrokeCap::butt) return;
    cap(at, -turned(direction), start_cap_);
    cap(at, turned(direction), start_cap_);
    out_->end_contour(true);
}

// From one side of the line's end to the other.
void Stroker::cap(Point at, Point normal, StrokeCap cap) {
    Point side = normal * half_, ahead = Point{-side.y, side.x};
    switch (cap) {
        case StrokeCap::butt:
            out_->add(at + side);
            out_->add(at - side);
            break;
        case StrokeCap::square:
            out_->add(at + side + ahead);
            out_->add(at - side + ahead);
            break;
        case StrokeCap::round: arc(at, side, -side, std::numbers::pi, [this](Point p) { out_->add(p); }); break;
    }
}

// With both ends. Its lines leave the circle by 0.1 pixels at most.
void Stroker::arc(Point centre, Point from, Point to, double angle, auto add) {
    int steps = static_cast<int>(std::min(std::abs(angle) * std::sqrt(1.25 * half_), 1000.0)) + 1;
    double c = std::cos(angle / steps), s = std::sin(angle / steps);
    add(centre + from);
    for (int i = 1; i < steps; ++i) {
        from = {from.x * c - from.y * s, from.x * s + from.y * c};
        add(centre + from);
    }
    add(centre + to);
}

void Stroker::join(Point at, const Side& before, const Side& after) {
    Point a = before.normal * half_, b = after.normal * half_;
    double cosine = ::dot(before.normal, after.normal), sine = cross(before.normal, after.normal);
    Point corner = (a + b) / (1 + cosine);               // where the sides meet
    double cut = half_ * std::abs(sine) / (1 + cosine);  // how much of both lines it takes
    bool fits = 2 * cut <= std::min(before.length, after.length);
    // So flat that no kind of join could be told from another; curves consist of such corners.
    bool smooth = cosine > 0.5 && half_ * (1 - cosine) < 0.5;
    if (smooth && fits) {
        out_->add(at + corner);
        left_.push_back(at - corner);
        return;
    }
    auto right = [this](Point p) { out_->add(p); };
    auto left = [this](Point p) { left_.push_back(p); };
    auto outside = [&](Point from, Point to, Point tip, auto add) {
        if (smooth || (join_ == StrokeJoin::miter && (1 + cosine) * miter_limit_ * miter_limit_ >= 2))
            add(at + tip);
        else if (join_ == StrokeJoin::round)
            arc(at, from, to, std::atan2(sine, cosine), add);
        else
            add(at + from), add(at + to);
    };
    // Lines that are too short for a corner overlap instead, by way of the point itself.
    auto inside = [&](Point from, Point to, Point tip, auto add) {
        if (fits)
            add(at + tip);
        else
            add(at + from), add(at), add(at + to);
    };
    if (sine > 0) {
        outside(a, b, corner, right);
        inside(-a, -b, -corner, left);
    } else {
        inside(a, b, corner, right);
        outside(-a, -b, -corner, left);
    }
}

}  // namespace raster
