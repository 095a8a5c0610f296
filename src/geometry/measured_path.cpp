/*
 * Lays the segments of a path end to end on one scale of length. One lookup turns a distance on
 * that scale into a point, the other a point into a distance. Starts rise from segment to segment,
 * which the search by distance needs.
 */
#include "geometry/measured_path.h"

#include <cassert>

namespace {
constexpr double accuracy = 0.01;
}

MeasuredPath measure_path_segments(std::span<const PathElement> path) {
    MeasuredPath measured;
    for_each_segment(path, [&](const Segment& segment) {
        double length = arc_length(segment, accuracy);
        // Put this way round, the test also drops a length that is NaN.
        if (!(length > 1e-9)) return;
        measured.segments.push_back({segment, measured.length, length});
        measured.length += length;
    });
    return measured;
}

PathPlace place_at(const MeasuredPath& path, double distance) {
    assert(!path.segments.empty());
    // The first segment that starts at or behind the distance; the one before it holds the place.
    // With starts 0 and 5, distance 5 is the end of the first.
    auto after = std::ranges::lower_bound(path.segments, distance, {}, &MeasuredSegment::start);
    const MeasuredSegment& at = after == path.segments.begin() ? *after : *std::prev(after);
    double t = parameter_at_length(at.segment, std::clamp(distance - at.start, 0.0, at.length), accuracy);
    return {point_at(at.segment, t), segment_unit_tangent(at.segment, t)};
}

std::optional<ArcPosition> arc_position_of_point(const MeasuredPath& path, Point point) {
    std::optional<ArcPosition> nearest;
    for (const MeasuredSegment& at : path.segments) {
        NearestPoint found = nearest_point(at.segment, point, accuracy);
        double distance = std::sqrt(found.distance_squared);
        if (nearest && nearest->distance <= distance) continue;
        double before = found.t > 0 ? arc_length(piece(at.segment, 0, found.t), accuracy) : 0;
        nearest = {at.start + std::min(before, at.length), distance};
    }
    return nearest;
}
