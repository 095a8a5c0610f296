#include "geometry/contours.h"

#include <cmath>

#include "geometry/path_bounds.h"

// ---- To the grid

namespace {

constexpr int most_edges_per_segment = 512;

void flatten(const Segment& segment, int shape, ContourSet& set, std::vector<Point>& points) {
    const int index = static_cast<int>(set.segments.size());
    set.segments.push_back({segment, shape});
    const int count = std::min(chord_count(segment, set.tolerance), most_edges_per_segment);
    for (int i = 0; i != count; ++i) {
        const double t = static_cast<double>(i) / count;
        points.push_back(i == 0 ? segment.start() : point_at(segment, t));
        set.edges.push_back({index, static_cast<int>(points.size()), t, static_cast<double>(i + 1) / count});
    }
}

void place_on_grid(std::span<const Point> points, ContourSet& set) {
    if (points.empty()) return;
    Rect box = spanned(points[0], points[0]);
    for (const Point p : points) box = united(box, spanned(p, p));
    set.center = box.center();
    const double half = std::max(box.width(), box.height()) / 2;
    if (half > 0) set.scale = std::ldexp(1, 29 - std::max(static_cast<int>(std::ceil(std::log2(half))), -900));
    set.points.reserve(points.size());
    for (const Point p : points) {
        const Point at = (p - set.center) * set.scale;
        set.points.push_back({static_cast<int>(std::lrint(at.x)), static_cast<int>(std::lrint(at.y))});
    }
}

}  // namespace

ContourSet paths_to_contours(std::span<const FilledPath> shapes, std::span<const PathElement> cutter) {
    std::vector<Path> paths;
    for (const FilledPath& shape : shapes) paths.push_back(sanitize_path(shape.path).value_or(Path{}));
    paths.push_back(sanitize_path(cutter).value_or(Path{}));
    std::optional<Rect> box;
    for (const Path& path : paths)
        if (!path.empty()) box = box ? united(*box, bounds(path)) : bounds(path);
    const double extent = box ? std::max(box->width(), box->height()) : 0;

    ContourSet set;
    set.tolerance = extent > 0 ? std::clamp(extent * 1e-4, 1e-4, 0.05) : 0.01;
    set.eps = std::max(std::ldexp(extent, -22), 1e-9);
    for (const FilledPath& shape : shapes) set.rules.push_back(shape.rule);
    std::vector<Point> points;
    for (std::size_t i = 0; i != paths.size(); ++i) {
        const int shape = static_cast<int>(i);
        const bool is_cutter = i == shapes.size();
        for (const auto subpath : split_subpaths(paths[i])) {
            const std::size_t first = points.size();
            Point end;
            for_each_segment(subpath, [&](const Segment& segment) {
                flatten(segment, shape, set, points);
                end = segment.end();
            });
            if (points.size() == first) continue;
            if (is_cutter) {
                points.push_back(end);
                set.edges.push_back({});
            } else {
                if (end != points[first]) flatten(line(end, points[first]), shape, set, points);
                set.edges.back().end = static_cast<int>(first);
            }
            set.outlines.push_back({static_cast<int>(points.size()), is_cutter ? no_shape : shape});
        }
    }
    place_on_grid(points, set);
    return set;
}

// ---- Back to curves

namespace {

std::uint64_t key(GridPoint p) {
    return std::uint64_t{static_cast<std::uint32_t>(p.x)} << 32 | static_cast<std::uint32_t>(p.y);
}

}  // namespace

std::vector<Run> CurveRestoration::contour_to_runs(const GridRing& ring, bool end_at_junctions) {
    const auto& [points, outlines, rules, edges, segments, tolerance, eps, center, scale] = contours_;
    const auto parameter = [&](const SourceEdge& edge, GridPoint from, GridPoint at) {
        const GridPoint to = points[edge.end];
        if (at == from) return edge.t0;
        if (at == to) return edge.t1;
        const Point way{double(to.x) - from.x, double(to.y) - from.y}, part{double(at.x) - from.x, double(at.y) - from.y};
        return std::lerp(edge.t0, edge.t1, std::clamp(dot(part, way) / dot(way, way), 0.0, 1.0));
    };
    const auto goes_on = [&](const Run& run, const Run& next) {
        return continues(run, next) && !(end_at_junctions && places_.contains(key(run.to)));
    };
    std::vector<Run> runs;
    for (std::size_t i = 0; i != ring.size(); ++i) {
        const SourceEdge& edge = edges[ring[i].edge];
        const GridPoint start = points[ring[i].edge], from = ring[i].at, to = ring[i + 1 == ring.size() ? 0 : i + 1].at;
        const Run next{edge.segment, parameter(edge, start, from), parameter(edge, start, to), from, to, {}, {}};
        if (!runs.empty() && goes_on(runs.back(), next)) {
            runs.back().t1 = next.t1;
            runs.back().to = next.to;
        } else {
            runs.push_back(next);
        }
    }
    if (runs.size() > 1 && goes_on(runs.back(), runs.front())) {
        runs.front().t0 = runs.back().t0;
        runs.front().from = runs.back().from;
        runs.pop_back();
    }
    for (std::size_t i = 0; i != runs.size(); ++i) refine_run_junction(runs[i], runs[i + 1 == runs.size() ? 0 : i + 1]);
    return runs;
}

bool CurveRestoration::continues(const Run& run, const Run& next) const {
    if (run.segment != next.segment || (next.t1 - next.t0) * (run.t1 - run.t0) < 0) return false;
    // A curve can cross itself here. Then a loop lies between the two parameters.
    return run.t1 == next.t0 ||
           arc_length(piece(contours_.segments[run.segment].segment, run.t1, next.t0), contours_.eps) <= contours_.eps;
}

namespace {

struct Crossing {
    double u, v;
};
// Newton's steps towards a common point of two segments, from parameters near it.
std::optional<Crossing> find_crossing(const Segment& a, double u, const Segment& b, double v) {
    for (int i = 0; i != 12; ++i) {
        const Point apart = point_at(a, u) - point_at(b, v);
        if (length(apart) < 1e-12) break;
        const Point along_a = derivative_at(a, u), along_b = derivative_at(b, v);
        const double turn = cross(along_a, along_b);
        const bool parallel = std::abs(turn) < std::max(length(along_a), 1e-12) * std::max(length(along_b), 1e-12) * 1e-12;
        if (parallel) return std::nullopt;
        u = std::clamp(u - cross(apart, along_b) / turn, 0.0, 1.0);
        v = std::clamp(v + cross(along_a, apart) / turn, 0.0, 1.0);
    }
    return Crossing{u, v};
}

}  // namespace

// Moves the point between two runs from the flat edges onto the crossing of the curves themselves.
void CurveRestoration::refine_run_junction(Run& run, Run& next) {
    const Segment &a = contours_.segments[run.segment].segment, &b = contours_.segments[next.segment].segment;
    Point place = contours_.center + Point{double(run.to.x), double(run.to.y)} / contours_.scale;
    const auto is_good = [&](const Crossing& found) {
        const Point p = point_at(a, found.u), q = point_at(b, found.v);
        if (distance(p, q) >= contours_.tolerance / 1000 || distance(p, place) >= 4 * contours_.tolerance) return false;
        // A short run must not turn back. It may be its own neighbour.
        const double run_start = &run == &next ? found.v : run.t0, next_end = &run == &next ? found.u : next.t1;
        return (found.u - run_start) * (run.t1 - run.t0) > 0 && (next_end - found.v) * (next.t1 - next.t0) > 0;
    };
    if (const auto found = find_crossing(a, run.t1, b, next.t0); found && is_good(*found)) {
        place = point_at(a, found->u);
        run.t1 = found->u;
        next.t0 = found->v;
    } else if (run.t1 == 0 || run.t1 == 1) {
        place = run.t1 == 0 ? a.start() : a.end();
    } else if (next.t0 == 0 || next.t0 == 1) {
        place = next.t0 == 0 ? b.start() : b.end();
    }
    run.end = next.start = places_.try_emplace(key(run.to), place).first->second;
}

Segment source_curve_piece(const ContourSet& contours, const Run& run) {
    const Segment& source = contours.segments[run.segment].segment;
    if (source.is_line() || std::abs(run.t1 - run.t0) <= 1e-9) return line(run.start, run.end);
    Segment curve = as_cubic(source);
    if (run.t0 == 1 && run.t1 == 0) {
        curve = reversed(curve);
    } else if (run.t0 != 0 || run.t1 != 1) {
        curve = piece(curve, run.t0, run.t1);
    }
    // Its ends may have moved a little; the handles go along.
    return cubic(run.start, curve.points[1] + (run.start - curve.start()), curve.points[2] + (run.end - curve.end()),
                 run.end);
}

Path CurveRestoration::contours_to_paths(std::span<const GridRing> rings) {
    Path path;
    for (const GridRing& ring : rings) {
        const std::vector<Run> runs = contour_to_runs(ring);
        path.push_back(move_to(runs.front().start));
        for (const Run& run : runs) path.push_back(element_of(source_curve_piece(contours_, run)));
        path.push_back(close_path());
    }
    return path;
}
