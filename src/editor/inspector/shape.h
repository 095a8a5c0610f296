// The numbers that a live shape is made from.
#pragma once

#include "editor/inspector/inspector.h"

gui::El shape_section(Editor& editor, const Inspected& inspected);

// They change all selected shapes that have such a number. Angles are in degrees, the radii of a rectangle's corners in
// the drawing's unit, and that of polygons in points.
void set_corner_radii(Editor& editor, double radius);
void set_corner_radius(Editor& editor, std::size_t corner, double radius);
void set_corner_kind(Editor& editor, CornerKind kind);
void set_polygon_sides(Editor& editor, double sides);
void set_polygon_radius(Editor& editor, double points);
void set_star_points(Editor& editor, double points);
void set_star_inner(Editor& editor, double percent);
void set_pie_start(Editor& editor, double degrees);
void set_pie_end(Editor& editor, double degrees);
