// How much room a path takes, and whether a point lies in it.
#pragma once

#include <span>

#include "geometry/path.h"
#include "geometry/stroke_shape.h"

// The exact box of the curves. An empty path takes no room.
Rect bounds(std::span<const PathElement> path);
Rect bounds(std::span<const PathElement> path, const Transform& by);
// With the stroke, whose width is transformed too.
Rect stroked_bounds(const Path& path, const StrokeShape& stroke, const Transform& by = {});

// Whether a path is no more than this box, which is its own.
bool is_rectangle(const Path& path, const Rect& box);

// Of the polygon through all points, controls included. Above 0 when the outer subpaths run clockwise on screen.
double signed_area(std::span<const PathElement> path);

// How far from its path a stroke may be drawn, sharp corners left out.
double stroke_reach(const StrokeShape& stroke);

// How often the path runs around the point; open subpaths count as closed.
int winding_number(std::span<const PathElement> path, Point point);
bool contains(std::span<const PathElement> path, FillRule rule, Point point);
