// What dragging the points, handles and segments of a path does to it.
#pragma once

#include "geometry/anchors.h"

enum class PointPart : std::uint8_t { point, in, out };

void move_with_handles(Anchor& anchor, Point by);
// The handles of a smooth point stay opposite each other, unless one moves alone.
void move_handle(Anchor& anchor, PointPart handle, Point by, bool alone);
// The outline follows at `t` of the segment: a curve by its handles, a line as a whole.
void bend_segment(AnchorPath& path, std::size_t segment, double t, Point by);
// The other handle mirrors this one.
void pull_handles(Anchor& anchor, Point out);

void make_corner(Anchor& anchor);
// Gives a corner handles along the way from the anchor before it to the one behind it.
void make_smooth(AnchorPath& path, std::size_t anchor);
