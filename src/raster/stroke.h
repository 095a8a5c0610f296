// Strokes as polygons to fill.
#pragma once

#include <vector>

#include "geometry/stroke_outline.h"
#include "raster/outline.h"

namespace raster {

// Fast, for pixels only: its polygons overlap, but all run the same way round. Exact outlines come from `geometry`.
class Stroker {
public:
    // Adds the strokes of all pieces, as far as they can reach `near`.
    void outline(Shape shape, const StrokeStyle& style, const Rect& near, Outline& result);

private:
    struct Side {
        Point normal;  // one unit long, to the right where y runs down
        double length;
    };

    void dashed(std::span<const Point> line, bool closed, const StrokeStyle& style);
    void line(std::span<const Point> points, bool closed);
    void dot(Point at, Point direction);
    void join(Point at, const Side& before, const Side& after);
    void cap(Point at, Point normal, StrokeCap cap);
    void arc(Point centre, Point from, Point to, double angle, auto add);

    Rect near_;
    double half_ = 0;  // of the width, in pixels
    StrokeJoin join_ = StrokeJoin::miter;
    double miter_limit_ = 10;
    StrokeCap start_cap_ = StrokeCap::butt, end_cap_ = StrokeCap::butt;
    Point flat_direction_;  // of a line without length

    Outline* out_ = nullptr;
    Outline lines_;
    std::vector<Side> sides_;
    std::vector<Point> points_, left_, dash_, first_dash_;
};

}  // namespace raster
