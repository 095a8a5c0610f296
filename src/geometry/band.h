// The band that a pen covers along a line.
#pragma once

#include <span>

#include "geometry/curve.h"
#include "geometry/path.h"
#include "geometry/stroke_shape.h"

// A segment, and half the pen's width along it.
struct PenSegment {
    Segment curve;
    double start_radius = 0, end_radius = 0;
    double start_widening = 0, end_widening = 0;  // how much the radius grows there for each unit of length

    bool is_even() const { return start_radius == end_radius && start_widening == 0 && end_widening == 0; }
};

struct PenStyle {
    StrokeJoin join = StrokeJoin::miter;
    double miter_limit = 10;
    StrokeCap start_cap = StrokeCap::butt, end_cap = StrokeCap::butt;
    double tolerance = 0.01;
    StrokeJoin beyond_limit = StrokeJoin::bevel;  // of miters that would be too long
    double pointed_side = 0;  // with mitered corners: 1 where the normal points, -1 on the other side, 0 on both
};

// Appends outlines that fill exactly the band with the non-zero rule, also where the pen is wider than a bend: all of
// them run around their area in the same direction, so that overlaps add up and never cancel out. The segments follow
// each other; there is at least one.
void append_band(Path& outline, std::span<const PenSegment> line, bool closed, const PenStyle& style);
// A line of no length has caps alone.
void append_dot(Path& outline, Point center, Point direction, double radius, const PenStyle& style);
