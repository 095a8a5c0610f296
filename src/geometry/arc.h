// Circles, ellipses and their arcs as cubic curves.
#pragma once

#include "geometry/path.h"

struct Arc {
    Point center;
    double rx = 0, ry = 0;
    double start = 0, sweep = 0;  // radians, before the rotation; growing angles turn clockwise on screen
    double rotation = 0;          // of the ellipse's own axes
};
Point point_at(const Arc& arc, double angle);
// Appends curves from the arc's start, where the path must stand, to its end.
void append_arc(Path& path, const Arc& arc, double tolerance);
// A closed path from the circle's right end.
Path circle(Point center, double radius, double tolerance = 0.01);
