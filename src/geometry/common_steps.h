// Cuts curves into lines so that curves which run along each other get the same points.
#pragma once

#include "geometry/curve.h"

// Parameters, in order and between 0 and 1, whose chords stay within the tolerance. They depend on the whole endless
// curve that a segment is a part of, not on where the segment begins or ends.
void common_steps(const Segment& segment, double tolerance, std::vector<double>& steps);
