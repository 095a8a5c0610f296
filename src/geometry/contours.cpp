#include "geometry/contours.h"

#include <cmath>

#include "geometry/common_steps.h"
#include "geometry/path_bounds.h"

// ---- To the grid

namespace {

constexpr int most_edges_per_segment = 512;

void flatten(const Segment& segment, int shape, ContourSet& set) {
    const int index = static_cast<int>(set.segments.size());
    const double excess = static_cast<double>(chord_count(segment, set.tolerance)) / most_edges_per_segment;
    std::vector<double> steps{0};
    common_steps(segment, set.tolerance * std::max(excess * excess, 1.0), steps);
    for (const double t : steps) {
        const Point p = (point_at(segment, t) - set.center) * set.scale;
        set.points.push_back({static_cast<int>(std::lrint(p.x)), static_cast<int>(std::lrint(p.y))});
        set.edges.push_back({index, t});
    }
    const int end = static_cast<int>(set.points.size());
    set.segments.push_back({segment, shape, end - 1, end});
}

void add_outline(std::span<const PathElement> subpath, int shape, bool is_open, ContourSet& set) {
    const std::size_t first = set.segments.size(), first_point = set.points.size();
    for_each_segment(subpath, [&](const Segment& segment) { flatten(segment, shape, set); });
    if (set.segments.size() == first) return;
    const Point start = set.segments[first].segment.start(), end = set.segments.back().segment.end();
    if (is_open) {
        flatten(line(end, end), shape, set);
    } else {
        if (end != start) flatten(line(end, start), shape, set);
        set.segments.back().end = static_cast<int>(first_point);
    }
    set.outlines.push_back({static_cast<int>(set.points.size()), is_open ? no_shape : shape});
}

}  // namespace

ContourSet paths_to_contours(std::span<const FilledPath> shapes, std::span<const PathElement> cutter) {
    std::vector<Path> paths;
    for (const FilledPath& shape : shapes) paths.push_back(sanitize_path(shape.path).value_or(Path{}));
    paths.push_back(sanitize_path(cutter).value_or(Path{}));
    std::optional<Rect> box;
    for (const Path& path : paths)
        if (!path.empty()) box = box ? united(*box, bounds(path)) : bounds(path);

    ContourSet set;
    for (const FilledPath& shape : shapes) set.rules.push_back(shape.rule);
    if (!box) return set;
    const double extent = std::max(box->width(), box->height());
    set.tolerance = extent > 0 ? std::clamp(extent * 1e-4, 1e-4, 0.05) : 0.01;
    set.eps = std::max(std::ldexp(extent, -22), 1e-9);
    set.center = box->center();
    // The larger half of the box fills half the grid or more.
    if (extent > 0) set.scale = std::ldexp(1, 29 - std::max(static_cast<int>(std::ceil(std::log2(extent / 2))), -900));
    for (std::size_t i = 0; i != paths.size(); ++i)
        for (const auto subpath : split_subpaths(paths[i]))
            add_outline(subpath, static_cast<int>(i), i == shapes.size(), set);
    return set;
}

// ---- Back to curves

namespace {

std::uint64_t key(GridPoint p) {
    return std::uint64_t{static_cast<std::uint32_t>(p.x)} << 32 | static_cast<std::uint32_t>(p.y);
}

}  // namespace

std::vector<Run> CurveRestoration::contour_to_runs(const GridRing& ring, bool end_at_junctions) {
    const auto parameter = [&](int edge, GridPoint at) {
        const auto& [index, t] = contours_.edges[edge];
        const SourceSegment& source = contours_.segments[index];
        const bool is_last = edge == source.last_edge;
        const double next_t = is_last ? 1 : contours_.edges[edge + 1].t;
        const GridPoint from = contours_.points[edge], to = contours_.points[is_last ? source.end : edge + 1];
        if (at == from) return t;
        if (at == to) return next_t;
        const Point way{double(to.x) - from.x, double(to.y) - from.y},
            part{double(at.x) - from.x, double(at.y) - from.y};
        return std::lerp(t, next_t, std::clamp(dot(part, way) / dot(way, way), 0.0, 1.0));
    };
    const auto goes_on = [&](const Run& run, const Run& next) {
        return continues(run, next) && !(end_at_junctions && places_.contains(key(run.to)));
    };
    std::vector<Run> runs;
    for (std::size_t i = 0; i != ring.size(); ++i) {
        const auto [from, edge] = ring[i];
        const GridPoint to = ring[i + 1 == ring.size() ? 0 : i + 1].at;
        const Run next{contours_.edges[edge].segment, parameter(edge, from), parameter(edge, to), from, to, {}, {}};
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
        const bool parallel =
            std::abs(turn) < std::max(length(along_a), 1e-12) * std::max(length(along_b), 1e-12) * 1e-12;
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
        // Where curves cross at a flat angle, their edges cross further away.
        const double angle = std::abs(cross(segment_unit_tangent(a, found.u), segment_unit_tangent(b, found.v)));
        const double reach = 4 * contours_.tolerance / std::max(angle, 0.01);
        if (distance(p, q) >= contours_.tolerance / 1000 || distance(p, place) >= reach) return false;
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

Segment CurveRestoration::source_curve_piece(const Run& run) {
    const Segment& source = contours_.segments[run.segment].segment;
    if (source.is_line() || std::abs(run.t1 - run.t0) <= 1e-9) return line(run.start, run.end);
    const bool runs_back = run.t1 < run.t0;
    const auto ends = runs_back ? std::tuple(run.segment, run.to, run.from) : std::tuple(run.segment, run.from, run.to);
    const auto [found, is_new] = pieces_.try_emplace(ends);
    Segment& curve = found->second;
    if (is_new) {
        const double from = std::min(run.t0, run.t1), to = std::max(run.t0, run.t1);
        const Point start = runs_back ? run.end : run.start, end = runs_back ? run.start : run.end;
        curve = as_cubic(source);
        if (from != 0 || to != 1) curve = piece(curve, from, to);
        // Its ends may have moved a little; the handles go along.
        curve = cubic(start, curve.points[1] + (start - curve.start()), curve.points[2] + (end - curve.end()), end);
    }
    return runs_back ? reversed(curve) : curve;
}

Path CurveRestoration::contours_to_paths(std::span<const GridRing> rings) {
    Path path;
    for (const GridRing& ring : rings) {
        const std::vector<Run> runs = contour_to_runs(ring);
        path.push_back(move_to(runs.front().start));
        for (const Run& run : runs) path.push_back(element_of(source_curve_piece(run)));
        path.push_back(close_path());
    }
    return path;
}
