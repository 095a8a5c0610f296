// Changes of whole outlines. Shapes become paths by them.
#pragma once

#include "editor/edit.h"
#include "geometry/stroke_shape.h"

Result<void> smooth_out_points(Edit& e, double tolerance, bool straight_lines_only);
// Whether an object has an outline: texts and groups have one around all that they show.
bool can_grow(const Node& node);
// Behind each object comes a larger copy of its outline, or a smaller one for distances below zero.
Result<void> grow_outlines(Edit& e, double distance, StrokeJoin corners, double corner_limit);
