// Objects bent by a map of the plane.
#pragma once

#include "geometry/bend.h"

// Pours a box into an outline: its sides follow the outline between four of its corners or, where it is round, the
// points nearest to those of its bounds. None where these aren't four, or the box has no area.
std::optional<PlaneMap> envelope(const Rect& box, std::span<const PathElement> outline);
