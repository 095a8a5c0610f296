// A curve that flows through points.
#pragma once

#include "geometry/path.h"

struct PointOnCurve {
    Point at;
    bool corner = false;
};
Path smooth_path(std::span<const PointOnCurve> points, bool closed);
