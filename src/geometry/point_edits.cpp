#include "geometry/point_edits.h"

#include <algorithm>
#include <cassert>

namespace {

bool are_opposite(const Anchor& anchor) {
    if (!anchor.in || !anchor.out) return false;
    const Point in = *anchor.in - anchor.point, out = *anchor.out - anchor.point;
    const double lengths = length(in) * length(out);
    return std::min(length(in), length(out)) > 1e-9 && std::abs(cross(in, out)) < 0.001 * lengths && dot(in, out) < 0;
}

}  // namespace

void move_with_handles(Anchor& anchor, Point by) {
    anchor.point = anchor.point + by;
    if (anchor.in) anchor.in = *anchor.in + by;
    if (anchor.out) anchor.out = *anchor.out + by;
}

void move_handle(Anchor& anchor, PointPart handle, Point by, bool alone) {
    assert(handle != PointPart::point);
    std::optional<Point>& dragged = handle == PointPart::in ? anchor.in : anchor.out;
    std::optional<Point>& other = handle == PointPart::in ? anchor.out : anchor.in;
    if (!dragged) return;
    const bool turns_other = !alone && are_opposite(anchor);
    dragged = *dragged + by;
    const double reach = distance(*dragged, anchor.point);
    if (turns_other && reach > 1e-9)
        other = anchor.point + (anchor.point - *dragged) * (distance(*other, anchor.point) / reach);
}

void bend_segment(AnchorPath& path, std::size_t segment, double t, Point by) {
    if (segment >= segment_count(path)) return;
    Anchor &from = path.anchors[segment], &to = path.anchors[(segment + 1) % path.anchors.size()];
    if (!from.out && !to.in) {
        move_with_handles(from, by);
        move_with_handles(to, by);
        return;
    }
    // Shares that move the curve by exactly `by` at t; near its ends they would grow without bounds.
    t = std::clamp(t, 0.05, 0.95);
    const double s = 1 - t, share = 3 * t * s * (t * t + s * s);
    from.out = from.out.value_or(from.point) + by * (s / share);
    to.in = to.in.value_or(to.point) + by * (t / share);
}

void pull_handles(Anchor& anchor, Point out) {
    anchor.out = out;
    anchor.in = 2 * anchor.point - out;
}

void make_corner(Anchor& anchor) { anchor.in = anchor.out = std::nullopt; }

void make_smooth(AnchorPath& path, std::size_t index) {
    const std::size_t count = path.anchors.size();
    const bool is_first = index == 0, is_last = index + 1 == count;
    if (count < 2) return;
    Anchor& anchor = path.anchors[index];
    // An open end has one neighbour alone, and nothing to run along.
    if (!path.closed && (is_first || is_last)) return;
    const Point before = path.anchors[is_first ? count - 1 : index - 1].point;
    const Point behind = path.anchors[is_last ? 0 : index + 1].point;
    const double chord = distance(before, behind);
    if (chord < 1e-9) return;
    const Point along = (behind - before) / chord;
    anchor.in = anchor.point - along * std::max(distance(anchor.point, before) / 3, 0.001);
    anchor.out = anchor.point + along * std::max(distance(anchor.point, behind) / 3, 0.001);
}
