// Objects bent by a map of the plane.
#pragma once

#include "geometry/bend.h"

// Pours a box into an outline: its sides follow the outline between the points nearest to the corners of that. None
// where the outline has no four corners, or the box no area.
std::optional<PlaneMap> envelope(const Rect& box, std::span<const PathElement> outline);
