// How the width of a stroke changes along its path: a smooth curve through the points of its profile.
#pragma once

#include <array>
#include <vector>

#include "geometry/stroke_shape.h"

class WidthCurve {
public:
    struct Knot {
        double position = 0;  // from 0 to 1 along the path
        double factor = 1;
        double slope = 0;  // how much the factor grows for each unit of position
    };

    // Between two knots the factor never leaves theirs.
    WidthCurve(const WidthProfile& profile, bool closed);

    // In order. Where the width jumps, two of them share a position.
    const std::vector<Knot>& knots() const { return knots_; }
    // Both ends of a part that has no knot inside.
    std::array<Knot, 2> between(double from, double to) const;

private:
    void find_slopes(bool closed);

    std::vector<Knot> knots_;
};

// What a piece of the path needs to look as before. On a closed path it may run on over the start, so `to` reaches 2.
WidthProfile part_of(const WidthProfile& profile, bool closed, double from, double to);
