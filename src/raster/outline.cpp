#include "raster/outline.h"

#include "raster/trace.h"

namespace raster {
namespace {

struct Flattener {
    Outline& out;
    const Rect& near;

    void begin(Pair at) { out.add(point(at)); }
    void line(Pair, Pair end) { out.add(point(end)); }
    void cubic(Pair a, Pair b, Pair c, Pair d) {
        cut_curve({a, b, c, d}, near, [this](const Cubic& curve, int lines) {
            auto [a, b, c, d] = curve;
            Pair linear = 3 * (b - a), square = 3 * (c - b) - linear, cube = d - a - linear - square;
            Point* next = out.room(lines);
            double step = 1.0 / lines;
            for (int i = 1; i < lines; ++i) {
                double t = i * step;
                *next++ = point(((cube * t + square) * t + linear) * t + a);
            }
            *next = point(d);
        });
    }
    void end(bool) { out.end_polygon(); }
};

}  // namespace

void Outline::clear() {
    ends_.clear();
    count_ = 0;
}

Rect bounds(const Outline& outline) {
    if (outline.empty()) return {};
    Pair low = pair(outline.points()[0]), high = low, nothing{};
    for (Point p : outline.points()) {
        Pair at = pair(p);
        nothing += at * 0;
        low = at < low ? at : low;
        high = at > high ? at : high;
    }
    if (nothing[0] != 0 || nothing[1] != 0) return {};  // some point is not a number
    return {low[0], low[1], high[0], high[1]};
}

void flatten(Shape shape, const Rect& near, Outline& outline) {
    Flattener flattener{outline, near};
    for (const Piece& piece : shape) trace(piece, flattener);
}

}  // namespace raster
