// Makes outlines meet at corners only.
#pragma once

#include <optional>

#include "geometry/grid.h"

// Part of a shape, or an open line of no shape. Its points are those up to `end` that follow the outline before it.
struct GridOutline {
    int end = 0;
    int shape = 0;
};

// Cuts all outlines where they touch or cross, and moves edges by up to half a step so that they meet on the grid.
// Afterwards stretches have nothing but their ends in common, or are the same edge. An edge has the number of the
// point where it starts. None when outlines meet so often that no work is left.
std::optional<GridLines> snap_together(
    std::span<const GridPoint> points, std::span<const GridOutline> outlines, std::int64_t& work);
