#include "raster/outline.h"

#include <cmath>

namespace raster {
namespace {

// Both coordinates at once.
using Pair = double __attribute__((vector_size(16)));
Pair pair(Point p) { return Pair{p.x, p.y}; }
Point point(Pair p) { return {p[0], p[1]}; }

constexpr double tolerance = 0.1;
// Further out, a double no longer holds parts of a pixel.
constexpr double farthest = 1e12;

struct Mapping {
    Pair x, y, origin;
    explicit Mapping(const Transform& t) : x{t.a, t.b}, y{t.c, t.d}, origin{t.e, t.f} {}
    Pair operator()(Point p) const { return x * p.x + y * p.y + origin; }
};

bool usable(Pair p) { return std::abs(p[0]) < farthest && std::abs(p[1]) < farthest; }
double squared(Pair p) { return p[0] * p[0] + p[1] * p[1]; }

bool can_reach(const Rect& near, Pair a, Pair b, Pair c, Pair d) {
    Pair low = a < b ? a : b, high = a < b ? b : a;
    low = low < c ? low : c, high = high < c ? c : high;
    low = low < d ? low : d, high = high < d ? d : high;
    return low[0] < near.x1 && low[1] < near.y1 && high[0] > near.x0 && high[1] > near.y0;
}

class Flattener {
public:
    Flattener(const Rect& near, double pen, Outline& outline) : near_(near), pen_(pen), out_(outline) {}

    void cubic(Pair a, Pair b, Pair c, Pair d) {
        double bend = std::sqrt(std::max(squared(a - 2 * b + c), squared(b - 2 * c + d)));
        double wanted = std::sqrt(bend * (0.75 / tolerance));
        if (wanted > 64) {
            if (!can_reach(near_, a, b, c, d)) return out_.add(point(d));
            Pair ab = (a + b) / 2, bc = (b + c) / 2, cd = (c + d) / 2;
            Pair abc = (ab + bc) / 2, bcd = (bc + cd) / 2, middle = (abc + bcd) / 2;
            cubic(a, ab, abc, middle);
            cubic(middle, bcd, cd, d);
            return;
        }
        if (pen_ > 1) wanted = std::max(wanted, lines_for_pen(b - a, c - b, d - c));
        int lines = static_cast<int>(wanted) + 1;
        Pair linear = 3 * (b - a), square = 3 * (c - b) - linear, cube = d - a - linear - square;
        Point* next = out_.room(lines);
        double step = 1.0 / lines;
        for (int i = 1; i < lines; ++i) {
            double t = i * step;
            *next++ = point(((cube * t + square) * t + linear) * t + a);
        }
        *next = point(d);
    }

private:
    // The outer side of a wide stroke turns as far as the curve does, on a larger circle.
    double lines_for_pen(Pair from, Pair across, Pair to) const {
        auto turn = [](Pair a, Pair b) {
            return std::abs(std::atan2(a[0] * b[1] - a[1] * b[0], a[0] * b[0] + a[1] * b[1]));
        };
        return std::min((turn(from, across) + turn(across, to)) * std::sqrt(pen_ / (8 * tolerance)), 500.0);
    }

    Rect near_;
    double pen_;
    Outline& out_;
};

}  // namespace

void Outline::clear() {
    contours.clear();
    count_ = 0;
}

void Outline::end_contour(bool closed) {
    std::size_t start = contours.empty() ? 0 : contours.back().end;
    if (count_ > start) contours.push_back({count_, closed});
}

Rect bounds(const Outline& outline) {
    if (outline.empty()) return {};
    Pair low = pair(outline.points()[0]), high = low;
    for (Point p : outline.points()) {
        Pair at = pair(p);
        low = at < low ? at : low;
        high = at > high ? at : high;
    }
    return {low[0], low[1], high[0], high[1]};
}

void flatten(Shape shape, const Rect& near, double pen, Outline& outline) {
    Flattener curves(near, pen, outline);
    for (const Piece& piece : shape) {
        Mapping map(piece.to_pixels);
        Pair start{}, at{};
        bool open = false;
        auto begin = [&] {  // after a close, the next element starts where the subpath did
            if (!open) outline.add(point(at));
            open = true;
        };
        for (const PathElement& element : piece.path) {
            switch (element.verb) {
                case Verb::move: {
                    Pair to = map(element.points[0]);
                    if (!usable(to)) break;
                    if (open) outline.end_contour(false);
                    start = at = to;
                    open = false;
                    begin();
                    break;
                }
                case Verb::line: {
                    Pair to = map(element.points[0]);
                    if (!usable(to)) break;
                    begin();
                    outline.add(point(to));
                    at = to;
                    break;
                }
                case Verb::quad: {
                    Pair control = map(element.points[0]), to = map(element.points[1]);
                    if (!usable(control) || !usable(to)) break;
                    begin();
                    curves.cubic(at, at + (control - at) * (2.0 / 3), to + (control - to) * (2.0 / 3), to);
                    at = to;
                    break;
                }
                case Verb::cubic: {
                    Pair b = map(element.points[0]), c = map(element.points[1]), to = map(element.points[2]);
                    if (!usable(b) || !usable(c) || !usable(to)) break;
                    begin();
                    curves.cubic(at, b, c, to);
                    at = to;
                    break;
                }
                case Verb::close:
                    if (open) outline.end_contour(true);
                    at = start;
                    open = false;
                    break;
            }
        }
        if (open) outline.end_contour(false);
    }
}

}  // namespace raster
