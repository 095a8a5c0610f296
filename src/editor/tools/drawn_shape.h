// The geometry of what the shape tools draw between two points.
#pragma once

#include "editor/tool_options.h"
#include "geometry/shape.h"

struct ShapeDrag {
    Point start, end;
    bool regular = false;                // as wide as high; lines in steps of 45°
    bool centered = false;               // around the start
    std::optional<Point> line_end = {};  // where it rests on the pixels and the grid
};

// The room between the two points that the shape is drawn into.
Rect drawn_box(ShapeKind kind, const ShapeDrag& drag);

constexpr bool is_grid(ShapeKind kind) { return kind == ShapeKind::grid || kind == ShapeKind::polar_grid; }
// The shape of any other kind.
LiveShape drawn_shape(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options);
// One path for each line, outlines first.
std::vector<Path> drawn_grid(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options);

// The nearest point in a direction of full steps, such as 45°, at the same distance.
Point in_steps(Point from, Point to, double degrees);
