// Lengths and sizes in the unit of the document, as people read them.
#pragma once

#include <string>

#include "base/units.h"
#include "geometry/point.h"

std::string format_size(double width, double height, LengthUnit unit);  // "210 × 297 mm"
// How far and in which direction, counted as in mathematics: "1 in  90.0°"
std::string format_distance(Point from, Point to, LengthUnit unit);
