// The editable form of a path: anchors with handles.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "geometry/curve.h"
#include "geometry/path.h"

struct Anchor {
    std::optional<Point> in, out;
    Point point;

    bool operator==(const Anchor&) const = default;
};

struct AnchorPath {
    std::vector<Anchor> anchors;
    bool closed = false;
    bool unmarked = false;  // closed, but its path only ends where it starts

    bool operator==(const AnchorPath&) const = default;
};

// One for each subpath that has a point.
std::vector<AnchorPath> anchors_from_path(std::span<const PathElement> path);
Path path_from_anchors(std::span<const AnchorPath> subpaths);
AnchorPath reversed(AnchorPath path);  // runs the other way
void transform(AnchorPath& path, const Transform& by);

// Segment k leads from anchor k to the next; a closed path has one more, back to the first.
std::size_t segment_count(const AnchorPath& path);
Segment segment_at(const AnchorPath& path, std::size_t index);

// Inserts an anchor without changing the outline and gives its index. None when there is no such segment.
std::optional<std::size_t> split_segment(AnchorPath& path, std::size_t segment, double t);

// One more in the middle of every segment.
void add_midpoint_anchors(AnchorPath& path);

// An anchor of a path with several subpaths.
struct AnchorRef {
    std::size_t subpath = 0, anchor = 0;

    auto operator<=>(const AnchorRef&) const = default;
};
// Removes anchors and keeps the outline as far as the others can. A subpath keeps two.
void remove_anchors(std::vector<AnchorPath>& subpaths, std::vector<AnchorRef> anchors);

struct NearestSegment {
    Point point;
    std::size_t subpath = 0, segment = 0;
    double t = 0;
    double distance = 0;
};
// None when the path has no segment.
std::optional<NearestSegment> nearest_segment_point(std::span<const PathElement> path, Point to);
