#include "geometry/smooth_path.h"

#include <algorithm>

Path smooth_path(std::span<const PointOnCurve> points, bool closed) {
    if (points.empty()) return {};
    const auto count = static_cast<std::ptrdiff_t>(points.size());
    const auto at = [&](std::ptrdiff_t i) -> const PointOnCurve& {
        return points[static_cast<std::size_t>(
            closed ? (i + count) % count : std::clamp<std::ptrdiff_t>(i, 0, count - 1))];
    };
    Path path{move_to(points[0].at)};
    for (std::ptrdiff_t i = 0; i < (closed ? count : count - 1); ++i) {
        const PointOnCurve &from = at(i), &to = at(i + 1);
        if (from.corner && to.corner) {
            path.push_back(line_to(to.at));
            continue;
        }
        // A smooth point's handles run along the line between its neighbours.
        const Point out = from.corner ? (to.at - from.at) / 3 : (to.at - at(i - 1).at) / 6;
        const Point in = to.corner ? (to.at - from.at) / 3 : (at(i + 2).at - from.at) / 6;
        path.push_back(cubic_to(from.at + out, to.at - in, to.at));
    }
    if (closed) path.push_back(close_path());
    return path;
}
