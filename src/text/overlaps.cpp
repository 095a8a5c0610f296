#include "text/overlaps.h"

#include <algorithm>

#include "geometry/combine.h"
#include "geometry/curve.h"
#include "geometry/path_bounds.h"

namespace {

struct Edge {
    Point from, to;
    Rect box;
};

// Ends that only touch are no crossing, but edges that lie on each other part what looks like one.
bool cross_each_other(const Edge& a, const Edge& b) {
    if (a.box.x0 > b.box.x1 || b.box.x0 > a.box.x1 || a.box.y0 > b.box.y1 || b.box.y0 > a.box.y1) return false;
    const Point way = a.to - a.from, other = b.to - b.from;
    const double from = cross(way, b.from - a.from), to = cross(way, b.to - a.from);
    if (from == 0 && to == 0) {
        const double size = dot(way, way), start = dot(way, b.from - a.from), end = dot(way, b.to - a.from);
        return std::min(size, std::max(start, end)) > std::max(0.0, std::min(start, end));
    }
    return from * to < 0 && cross(other, a.from - b.from) * cross(other, a.to - b.from) < 0;
}

bool crosses_itself(const Path& outline) {
    std::vector<Edge> edges;
    const double tolerance = bounds(outline).height() / 200;
    for (const Polyline& contour : flatten(outline, std::max(tolerance, 1e-3)))
        for (std::size_t i = 0; i != contour.points.size(); ++i) {
            const Point from = contour.points[i], to = contour.points[(i + 1) % contour.points.size()];
            edges.push_back({from, to, spanned(from, to)});
        }
    std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.box.x0; });
    for (std::size_t i = 0; i != edges.size(); ++i)
        for (std::size_t k = i + 1; k != edges.size() && edges[k].box.x0 <= edges[i].box.x1; ++k)
            if (cross_each_other(edges[i], edges[k])) return true;
    return false;
}

// Some fonts keep the places of accents as contours of one point.
void leave_out_points(Path& outline) {
    Path kept;
    for (const std::span<const PathElement> contour : split_subpaths(outline)) {
        const Rect box = bounds(contour);
        if (box.width() > 0 || box.height() > 0) kept.insert(kept.end(), contour.begin(), contour.end());
    }
    if (kept.size() != outline.size()) outline = std::move(kept);
}

}  // namespace

void unite_overlaps(Path& outline) {
    leave_out_points(outline);
    if (!crosses_itself(outline)) return;
    const FilledPath whole{outline, FillRule::non_zero};
    if (auto united = try_boolean_paths(CombineOp::unite, {&whole, 1}); united && !united->empty())
        outline = std::move(*united);
}
