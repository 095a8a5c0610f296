// What people read of the drawing: lengths and sizes in its unit, and what an object is.
#pragma once

#include <string>

#include "base/texts.h"
#include "base/units.h"
#include "geometry/point.h"

struct NodeKind;

std::string format_size(double width, double height, LengthUnit unit);  // "210 × 297 mm"
// How far and in which direction, counted as in mathematics: "1 in  90.0°"
std::string format_distance(Point from, Point to, LengthUnit unit);

Tr kind_name(const NodeKind& kind);
