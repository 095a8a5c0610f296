// One curve that follows many points or segments.
#pragma once

#include <optional>
#include <span>

#include "geometry/curve.h"

struct CurveFit {
    Segment curve;
    double error = 0;  // the farthest that a point lies from the curve
};
// The cubic from the first to the last point that leaves and arrives in the given directions, each one unit long, and
// passes the points between them as closely as it can. It stops improving once the error is within the accuracy.
CurveFit fit_points(std::span<const Point> points, Point leaving, Point arriving, double accuracy);

// One cubic in place of segments that follow each other. None when it would stray farther than the accuracy.
std::optional<Segment> fit_cubic(std::span<const Segment> segments, double accuracy);
