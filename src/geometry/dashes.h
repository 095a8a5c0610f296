// Lines cut into dashes.
#pragma once

#include <span>
#include <vector>

#include "geometry/curve.h"

struct Dash {
    std::vector<Segment> segments;  // a dash of no length keeps one, for its place and direction
    bool closed = false;            // the whole of a closed line
    bool has_length = true;
};

// Painted and unpainted lengths take turns, from the offset on. On a closed line, a dash runs on across the start.
std::vector<Dash> dashes(std::span<const Segment> segments, bool closed, std::span<const double> pattern, double offset,
                         double accuracy);
