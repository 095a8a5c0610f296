// Fitting curves: as few cubics as stay within a distance of what they follow.
#pragma once

#include <optional>
#include <span>

#include "geometry/curve.h"
#include "geometry/path.h"

// One cubic in place of segments that follow each other. None when it would stray farther than the accuracy.
std::optional<Segment> fit_cubic(std::span<const Segment> segments, double accuracy);

// The same outline with as few curves as the accuracy allows. Corners stay, each subpath is fitted by itself.
Path fit_smooth_path(std::span<const PathElement> path, double accuracy);

// A path with fewer points, curved or of straight lines alone. Empty when a coordinate cannot be used.
Path simplify_path(std::span<const PathElement> path, double tolerance, bool straight_lines_only);
