// The segments of a path, measured, cut and flattened.
#pragma once

#include <span>
#include <vector>

#include "geometry/path.h"
#include "geometry/roots.h"

// A line, a quadratic or a cubic Bézier curve.
struct Segment {
    int degree = 1;
    Point points[4];  // degree + 1 of them

    constexpr Point start() const { return points[0]; }
    constexpr Point end() const { return points[degree]; }
    constexpr bool is_line() const { return degree == 1; }
    bool operator==(const Segment&) const = default;
};
constexpr Segment line(Point a, Point b) { return {1, {a, b}}; }
constexpr Segment quadratic(Point a, Point control, Point b) { return {2, {a, control, b}}; }
constexpr Segment cubic(Point a, Point control1, Point control2, Point b) { return {3, {a, control1, control2, b}}; }

// Visits every segment in order, with the line that a close element draws back to the start.
template <class Visit>
void for_each_segment(std::span<const PathElement> path, Visit visit) {
    Point start, at;
    for (const PathElement& element : path) {
        const Point* p = element.points;
        switch (element.verb) {
            case Verb::move: start = at = p[0]; continue;
            case Verb::line: visit(line(at, p[0])); break;
            case Verb::quad: visit(quadratic(at, p[0], p[1])); break;
            case Verb::cubic: visit(cubic(at, p[0], p[1], p[2])); break;
            case Verb::close:
                if (at != start) visit(line(at, start));
                at = start;
                continue;
        }
        at = end_of(element);
    }
}
std::vector<Segment> segments(std::span<const PathElement> path);

Point point_at(const Segment& segment, double t);
Point derivative_at(const Segment& segment, double t);
// One unit long, also where the derivative vanishes.
Point segment_unit_tangent(const Segment& segment, double t);

// Where a cubic is slower or faster than just before and after. At a cusp it stands still.
BernsteinRoots<3> turns_of_speed(const Segment& cubic);

Segment as_cubic(const Segment& segment);
Segment reversed(const Segment& segment);
// The piece between two parameters, which may run backwards.
Segment piece(const Segment& segment, double from, double to);
PathElement element_of(const Segment& segment);  // draws it from its start

Rect bounds(const Segment& segment);
Rect control_box(const Segment& segment);  // found at once, often larger

double arc_length(const Segment& segment, double accuracy);
double arc_length(std::span<const PathElement> path, double accuracy);
double control_length(std::span<const PathElement> path);  // found at once, often longer
// The parameter that lies this far along the curve from another one.
double parameter_at_length(const Segment& segment, double length, double accuracy, double from = 0);

struct NearestPoint {
    double t = 0;
    double distance_squared = 0;
};
NearestPoint nearest_point(const Segment& segment, Point to, double accuracy);

// How many chords of equal steps in t stay this close to the segment.
int chord_count(const Segment& segment, double tolerance);
// Appends points that lead to the segment's end, without its start.
void flatten(const Segment& segment, double tolerance, std::vector<Point>& points);

struct Polyline {
    std::vector<Point> points;
    bool closed = false;  // leads back to the first point, which is not repeated
};
std::vector<Polyline> flatten(std::span<const PathElement> path, double tolerance);
