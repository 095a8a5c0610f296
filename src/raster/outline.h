// Shapes as polygons in pixels.
#pragma once

#include <vector>

#include "raster/canvas.h"

namespace raster {

struct Contour {
    std::size_t end;  // behind its last point
    bool closed;      // leads back to its first point, which is not repeated
};

// Keeps its memory from one shape to the next.
class Outline {
public:
    std::vector<Contour> contours;

    void clear();
    bool empty() const { return count_ == 0; }
    std::span<const Point> points() const { return {points_.data(), count_}; }
    std::span<Point> points() { return {points_.data(), count_}; }

    void add(Point p) { *room(1) = p; }
    // For that many more points, all to be written at once.
    Point* room(std::size_t more) {
        if (count_ + more > points_.size()) points_.resize(2 * (count_ + more));
        count_ += more;
        return points_.data() + count_ - more;
    }
    void end_contour(bool closed);

private:
    std::vector<Point> points_;
    std::size_t count_ = 0;
};

Rect bounds(const Outline& outline);

// Adds the shape with its curves as lines, never more than 0.1 pixels off. Curves that cannot reach `near` become one
// line. `pen` is half the width of the stroke that will follow the lines: wide ones need more of them.
void flatten(Shape shape, const Rect& near, double pen, Outline& outline);

}  // namespace raster
