#include "geometry/curve.h"

std::vector<Segment> segments(std::span<const PathElement> path) {
    std::vector<Segment> result;
    result.reserve(path.size());
    for_each_segment(path, [&](const Segment& segment) { result.push_back(segment); });
    return result;
}

Point point_at(const Segment& segment, double t) {
    const Point* p = segment.points;
    const double s = 1 - t;
    switch (segment.degree) {
        case 1: return p[0] * s + p[1] * t;
        case 2: return p[0] * (s * s) + p[1] * (2 * s * t) + p[2] * (t * t);
        default: return p[0] * (s * s * s) + p[1] * (3 * s * s * t) + p[2] * (3 * s * t * t) + p[3] * (t * t * t);
    }
}

Point derivative_at(const Segment& segment, double t) {
    const Point* p = segment.points;
    const double s = 1 - t;
    switch (segment.degree) {
        case 1: return p[1] - p[0];
        case 2: return 2 * ((p[1] - p[0]) * s + (p[2] - p[1]) * t);
        default: return 3 * ((p[1] - p[0]) * (s * s) + (p[2] - p[1]) * (2 * s * t) + (p[3] - p[2]) * (t * t));
    }
}

Point segment_unit_tangent(const Segment& segment, double t) {
    // Where a handle has no length, the curve leaves towards the next control point.
    const Point* p = segment.points;
    const bool near_end = t > 0.5;
    Point next;
    if (!segment.is_line()) next = near_end ? segment.end() - p[segment.degree - 2] : p[2] - p[0];
    for (const Point along : {derivative_at(segment, t), next, segment.end() - segment.start()})
        if (const double size = length(along); size >= 1e-12) return along / size;
    return {1, 0};
}

BernsteinRoots<3> turns_of_speed(const Segment& cubic) {
    const Point* p = cubic.points;
    const Point a = p[1] - p[0], b = p[2] - p[1], c = p[3] - p[2], first = b - a, second = c - b;
    const double slowing[] = {dot(a, first), (dot(a, second) + 2 * dot(b, first)) / 3,
                              (2 * dot(b, second) + dot(c, first)) / 3, dot(c, second)};
    return {slowing, 1e-12};
}

Segment as_cubic(const Segment& segment) {
    const Point* p = segment.points;
    switch (segment.degree) {
        case 1: return cubic(p[0], lerp(p[0], p[1], 1.0 / 3), lerp(p[1], p[0], 1.0 / 3), p[1]);
        case 2: return cubic(p[0], lerp(p[0], p[1], 2.0 / 3), lerp(p[2], p[1], 2.0 / 3), p[2]);
        default: return segment;
    }
}

Segment reversed(const Segment& segment) {
    Segment result = segment;
    std::reverse(result.points, result.points + result.degree + 1);
    return result;
}

Segment piece(const Segment& segment, double from, double to) {
    const Point start = from == 0 ? segment.start() : point_at(segment, from);
    const Point end = to == 1 ? segment.end() : point_at(segment, to);
    switch (segment.degree) {
        case 1: return line(start, end);
        case 2: return {2, {start, start + derivative_at(segment, from) * ((to - from) / 2), end}};
        default: {
            const double third = (to - from) / 3;
            return cubic(
                start, start + derivative_at(segment, from) * third, end - derivative_at(segment, to) * third, end);
        }
    }
}

PathElement element_of(const Segment& segment) {
    const Point* p = segment.points;
    switch (segment.degree) {
        case 1: return line_to(p[1]);
        case 2: return quad_to(p[1], p[2]);
        default: return cubic_to(p[1], p[2], p[3]);
    }
}

Rect bounds(const Segment& segment) {
    const Point* p = segment.points;
    Rect box = spanned(segment.start(), segment.end());
    const auto include = [&](double t) {
        const Point at = point_at(segment, t);
        box = united(box, spanned(at, at));
    };
    if (segment.degree == 2 && !contains(box, p[1])) {
        const Point turn = p[0] - p[1], bend = p[0] - 2 * p[1] + p[2];
        for (const double t : {turn.x / bend.x, turn.y / bend.y})
            if (t > 0 && t < 1) include(t);
    }
    if (segment.degree == 3 && !(contains(box, p[1]) && contains(box, p[2]))) {
        const Point a = p[3] - p[0] + 3 * (p[1] - p[2]), b = 2 * (p[0] - 2 * p[1] + p[2]), c = p[1] - p[0];
        for (const double t : quadratic_roots(a.x, b.x, c.x)) include(t);
        for (const double t : quadratic_roots(a.y, b.y, c.y)) include(t);
    }
    return box;
}

Rect control_box(const Segment& segment) {
    Rect box = spanned(segment.start(), segment.end());
    for (int i = 1; i < segment.degree; ++i) box = united(box, spanned(segment.points[i], segment.points[i]));
    return box;
}

// ---- Lengths

namespace {

// Gauss's formula of five points; exact for a speed that is a polynomial of degree nine.
double estimated_length(const Segment& segment, double from, double to) {
    static constexpr double places[] = {0, 0.5384693101056831, 0.9061798459386640};
    static constexpr double weights[] = {0.5688888888888889, 0.4786286704993665, 0.2369268850561891};
    const double middle = (from + to) / 2, half = (to - from) / 2;
    double sum = weights[0] * length(derivative_at(segment, middle));
    for (int i = 1; i != 3; ++i)
        sum += weights[i] * (length(derivative_at(segment, middle - half * places[i])) +
                             length(derivative_at(segment, middle + half * places[i])));
    return sum * half;
}

double refined_length(const Segment& segment, double from, double to, double estimate, double accuracy, int depth) {
    const double middle = (from + to) / 2;
    const double left = estimated_length(segment, from, middle), right = estimated_length(segment, middle, to);
    // Halving makes the error some thousand times smaller, so the difference is the error of the estimate alone.
    if (depth == 0 || !(std::abs(left + right - estimate) > accuracy)) return left + right;
    return refined_length(segment, from, middle, left, accuracy / 2, depth - 1) +
           refined_length(segment, middle, to, right, accuracy / 2, depth - 1);
}

double length_between(const Segment& segment, double from, double to, double accuracy) {
    if (segment.is_line()) return distance(segment.start(), segment.end()) * (to - from);
    const auto measure = [&](double start, double end) {
        return refined_length(segment, start, end, estimated_length(segment, start, end), accuracy, 16);
    };
    const Segment curve = as_cubic(segment);
    const Point* p = curve.points;
    const Point a = p[1] - p[0], b = p[2] - p[1], c = p[3] - p[2];
    if (dot(a, b) >= 0 && dot(b, c) >= 0 && dot(a, c) >= 0) return measure(from, to);
    // The curve may turn back so sharply that the places where its speed is taken miss it.
    double sum = 0;
    for (const double turn : turns_of_speed(curve)) {
        if (turn <= from || turn >= to) continue;
        sum += measure(from, turn);
        from = turn;
    }
    return sum + measure(from, to);
}

}  // namespace

double arc_length(const Segment& segment, double accuracy) { return length_between(segment, 0, 1, accuracy); }

double arc_length(std::span<const PathElement> path, double accuracy) {
    double sum = 0;
    for_each_segment(path, [&](const Segment& segment) { sum += arc_length(segment, accuracy); });
    return sum;
}

double control_length(std::span<const PathElement> path) {
    double length = 0;
    for_each_segment(path, [&](const Segment& segment) {
        for (int i = 0; i != segment.degree; ++i) length += distance(segment.points[i], segment.points[i + 1]);
    });
    return length;
}

double parameter_at_length(const Segment& segment, double distance, double accuracy, double from) {
    if (!(distance > 0)) return from;
    const double whole = length_between(segment, from, 1, accuracy);
    if (distance >= whole) return 1;
    // Newton's steps; where one leaves the part that must hold the answer, the middle of that part is taken.
    double low = from, high = 1, t = from + (1 - from) * (distance / whole);
    if (segment.is_line()) return t;
    double measured = from, covered = 0;
    for (int i = 0; i != 40; ++i) {
        covered += t > measured ? length_between(segment, measured, t, accuracy / 4)
                                : -length_between(segment, t, measured, accuracy / 4);
        measured = t;
        const double missing = distance - covered;
        if (std::abs(missing) <= accuracy || high - low < 1e-15) break;
        (missing > 0 ? low : high) = t;
        t += missing / length(derivative_at(segment, t));
        if (!(t > low && t < high)) t = (low + high) / 2;
    }
    return t;
}

// ---- Distances

namespace {

// The curve is nearest where the way to the point stands square on it: (C(t) - p) · C'(t) = 0, in Bernstein form.
template <int Degree>
NearestPoint nearest_on_curve(const Segment& segment, Point to, double accuracy) {
    Point offset[Degree + 1], along[Degree];
    double size = 0;
    for (int i = 0; i <= Degree; ++i) offset[i] = segment.points[i] - to;
    for (int i = 0; i != Degree; ++i) {
        along[i] = offset[i + 1] - offset[i];
        size += length(along[i]);
    }
    NearestPoint best{0, dot(offset[0], offset[0])};
    if (size == 0) return best;
    if (const double at_end = dot(offset[Degree], offset[Degree]); at_end < best.distance_squared) best = {1, at_end};

    static constexpr double choose[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
    static constexpr double choose_product[2][6] = {{1, 3, 3, 1}, {1, 5, 10, 10, 5, 1}};
    double product[2 * Degree] = {};
    for (int i = 0; i <= Degree; ++i)
        for (int k = 0; k != Degree; ++k)
            product[i + k] += choose[Degree][i] * choose[Degree - 1][k] * dot(offset[i], along[k]);
    for (int i = 0; i != 2 * Degree; ++i) product[i] /= choose_product[Degree - 2][i];

    for (const double t : BernsteinRoots<2 * Degree - 1>(product, std::max(accuracy / size, 1e-15))) {
        const Point way = point_at(segment, t) - to;
        if (const double squared = dot(way, way); squared < best.distance_squared) best = {t, squared};
    }
    return best;
}

}  // namespace

NearestPoint nearest_point(const Segment& segment, Point to, double accuracy) {
    if (segment.degree == 3) return nearest_on_curve<3>(segment, to, accuracy);
    if (segment.degree == 2) return nearest_on_curve<2>(segment, to, accuracy);
    const Point along = segment.end() - segment.start();
    const double size = dot(along, along);
    const double t = size > 0 ? std::clamp(dot(to - segment.start(), along) / size, 0.0, 1.0) : 0;
    const Point way = point_at(segment, t) - to;
    return {t, dot(way, way)};
}

// ---- Flattening

int chord_count(const Segment& segment, double tolerance) {
    const Point* p = segment.points;
    // A chord strays from its curve by at most an eighth of the second derivative times the squared step.
    double bend = 0;
    if (segment.degree == 2) bend = 2 * length(p[0] - 2 * p[1] + p[2]);
    if (segment.degree == 3) bend = 6 * std::max(length(p[0] - 2 * p[1] + p[2]), length(p[1] - 2 * p[2] + p[3]));
    const double wanted = std::sqrt(bend / (8 * tolerance));
    return wanted > 1 ? static_cast<int>(std::min(std::ceil(wanted), 4096.0)) : 1;
}

void flatten(const Segment& segment, double tolerance, std::vector<Point>& points) {
    const int count = chord_count(segment, tolerance);
    for (int i = 1; i < count; ++i) points.push_back(point_at(segment, static_cast<double>(i) / count));
    points.push_back(segment.end());
}

std::vector<Polyline> flatten(std::span<const PathElement> path, double tolerance) {
    std::vector<Polyline> lines;
    for (const auto subpath : split_subpaths(path)) {
        Polyline& line = lines.emplace_back();
        for_each_segment(subpath, [&](const Segment& segment) {
            if (line.points.empty()) line.points.push_back(segment.start());
            flatten(segment, tolerance, line.points);
        });
        if (line.points.empty() && subpath.front().verb == Verb::move) line.points.push_back(subpath.front().points[0]);
        line.closed = is_closed(subpath);
        if (line.closed && line.points.size() > 1 && line.points.back() == line.points.front()) line.points.pop_back();
    }
    return lines;
}
