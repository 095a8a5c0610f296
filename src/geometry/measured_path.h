// Places along a path, counted by their distance from its start.
#pragma once

#include <optional>

#include "geometry/curve.h"

struct MeasuredSegment {
    Segment segment;
    double start = 0, length = 0;
};
struct MeasuredPath {
    std::vector<MeasuredSegment> segments;  // none without length
    double length = 0;
};
MeasuredPath measure_path_segments(std::span<const PathElement> path);

struct PathPlace {
    Point point;
    Point tangent;  // one unit long
};
// Counted from before the start to behind the end, places are those of the ends. The path has a segment.
PathPlace place_at(const MeasuredPath& path, double distance);

struct ArcPosition {
    double along = 0;     // the path
    double distance = 0;  // from the path
};
// The place nearest to a point. None when the path has no segment.
std::optional<ArcPosition> arc_position_of_point(const MeasuredPath& path, Point point);
