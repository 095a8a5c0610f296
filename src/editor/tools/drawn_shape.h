// The geometry of what the shape tools draw between two points.
#pragma once

#include "geometry/shape.h"
#include "state/tool_memory.h"

struct ShapeOptions {
    std::uint32_t polygon_sides = 6, star_points = 5;
    double corner_radius = 16;
    bool arc_concave = false, arc_closed = false;
    std::uint32_t spiral_turns = 3;
    double spiral_decay = 0.8;  // how much each quarter turn keeps of the radius
    bool spiral_clockwise = false;
    std::uint32_t grid_rows = 5, grid_columns = 5;
    std::uint32_t polar_rings = 5, polar_spokes = 8;
};

struct ShapeDrag {
    Point start, end;
    bool regular = false;   // as wide as high; lines in steps of 45°
    bool centered = false;  // around the start
};

// The room between the two points that the shape is drawn into.
Rect drawn_box(ShapeKind kind, const ShapeDrag& drag);

constexpr bool is_grid(ShapeKind kind) { return kind == ShapeKind::grid || kind == ShapeKind::polar_grid; }
// Of the other kinds.
LiveShape drawn_shape(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options);
// One path for each line, outlines first.
std::vector<Path> drawn_grid(ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options);

// The nearest point in a direction of full steps, such as 45°, at the same distance.
Point in_steps(Point from, Point to, double degrees);
