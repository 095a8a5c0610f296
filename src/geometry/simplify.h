// Paths with fewer points that look the same.
#pragma once

#include <span>

#include "geometry/path.h"

// As few curves as the accuracy allows. Corners stay corners and lines between curves stay straight; many short lines,
// such as a pencil's, become smooth. Each subpath is fitted by itself.
Path fit_smooth_path(std::span<const PathElement> path, double accuracy);

// Curved, or of straight lines alone. Empty when a coordinate cannot be used.
Path simplify_path(std::span<const PathElement> path, double tolerance, bool straight_lines_only);

// Lines and curves shorter than anybody sees go, and their neighbours meet: where an outline leads along them, it could
// have spikes. Ends and thin tips stay, and so does what has no other direction once it is rounded to a step.
Path without_crumbs(std::span<const PathElement> path, double size, double step = 0);

// The points that a line of straight pieces needs to stay within the tolerance of all, both ends included.
std::vector<std::size_t> needed_points(std::span<const Point> points, double tolerance);
