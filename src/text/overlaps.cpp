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

// Touching ends are no crossing.
bool cross_each_other(const Edge& a, const Edge& b) {
    if (a.box.x0 >= b.box.x1 || b.box.x0 >= a.box.x1 || a.box.y0 >= b.box.y1 || b.box.y0 >= a.box.y1) return false;
    const auto parts = [](const Edge& line, const Edge& other) {
        const Point way = line.to - line.from;
        return cross(way, other.from - line.from) * cross(way, other.to - line.from) < 0;
    };
    return parts(a, b) && parts(b, a);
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
        for (std::size_t k = i + 1; k != edges.size() && edges[k].box.x0 < edges[i].box.x1; ++k)
            if (cross_each_other(edges[i], edges[k])) return true;
    return false;
}

}  // namespace

void unite_overlaps(Path& outline) {
    if (!crosses_itself(outline)) return;
    const FilledPath whole{outline, FillRule::non_zero};
    if (auto united = try_boolean_paths(CombineOp::unite, {&whole, 1}); united && !united->empty())
        outline = std::move(*united);
}
