#include "geometry/band.h"

#include <array>
#include <numbers>
#include <utility>

#include "geometry/fit.h"
#include "geometry/roots.h"

// A pen that moves along a curve covers, for each parameter t, the points P(t) + s·N(t) with |s| up to its radius.
// Where the curve bends tighter than the pen is wide, the inner edge of that area runs backwards, and what it encloses
// would count against the rest of the band. So the area is outlined in two parts that both count for it: the inner edge
// stops at the centre of the bend, and what the pen covers beyond that centre is outlined by itself.

namespace {

constexpr double pi = std::numbers::pi;

constexpr Point normal(Point along) { return {-along.y, along.x}; }
Point unit(Point p) { return p / length(p); }

// One edge of the band, drawn in the direction of the line.
struct Edge {
    double side;  // 1: where the normal points; else -1
    double same;  // points closer than this are one
    Path path = {};
    Point end = {};
    bool turned = false;

    void line_to(Point p) {
        if (path.empty()) {
            path.push_back(move_to(p));
        } else if (distance(p, end) > same) {
            path.push_back(::line_to(p));
        } else {
            return;
        }
        end = p;
    }
    void curve_to(const Segment& segment) {
        line_to(segment.start());
        path.push_back(element_of(segment));
        end = segment.end();
    }
    // Where the edges of two lines cross, the first line ends and the second one begins.
    void turn_at(Point p) {
        path.back().points[0] = end = p;
        turned = true;
    }
    void begin_line(Point p) {
        if (!turned) line_to(p);
        turned = false;
    }
};

void append_backwards(Path& outline, const Path& path) {
    for (std::size_t i = path.size() - 1; i != 0; --i) {
        const Point to = end_of(path[i - 1]), *p = path[i].points;
        outline.push_back(path[i].verb == Verb::cubic ? cubic_to(p[1], p[0], to) : line_to(to));
    }
}

// How the pen stands at one place.
struct Stance {
    double t = 0;
    Point at, along;  // `along` is one unit long
    double radius = 0;
    double bend = 0;      // curvature: how much the direction turns for each unit of length
    double widening = 0;  // how much the radius grows for each unit of length

    Point edge(double side) const { return at + normal(along) * (side * radius); }
    bool beyond_center(double side) const { return side * bend * radius > 1; }
    // The centre of the bend, or the edge where that is nearer.
    Point inner_edge(double side) const { return at + normal(along) * (side * std::min(radius, 1 / std::abs(bend))); }
    // Where the edge leads, seen along the line. Without a centre it never turns back.
    Point edge_direction(double side) const {
        if (widening == 0 || !std::isfinite(bend)) return along;
        return unit(along * std::abs(1 - side * bend * radius) + normal(along) * (side * widening));
    }
};

// ---- A pen on a curve

class CurvePen {
public:
    CurvePen(const PenSegment& segment, double tolerance) : pen_(segment), tolerance_(tolerance) {
        pen_.curve = as_cubic(segment.curve);
        Point* p = pen_.curve.points;
        // Handles too short to see only spoil the direction.
        if (distance(p[0], p[1]) < tolerance / 100) p[1] = p[0];
        if (distance(p[2], p[3]) < tolerance / 100) p[2] = p[3];
        Point longest;
        for (int i = 0; i != 3; ++i) {
            legs_[i] = p[i + 1] - p[i];
            if (dot(legs_[i], legs_[i]) > dot(longest, longest)) longest = legs_[i];
        }
        smallest_speed_ = 1e-6 * length(longest);
        const auto aside = [&](Point p) { return std::abs(cross(longest, p)); };
        flat_ = std::max({aside(legs_[0]), aside(legs_[1]), aside(legs_[2])}) < tolerance / 100 * length(longest);
        if (pen_.start_radius != pen_.end_radius) {
            length_ = arc_length(pen_.curve, tolerance);
            widening_ = (pen_.end_radius - pen_.start_radius) / length_;
        }
    }

    // Visits the parts between inflections and cusps, cut so that none turns by more than a quarter.
    template <class Visit>
    void for_each_bend(Visit visit) const;

    Stance middle(const Stance& from, const Stance& to) const {
        std::optional<double> t;
        if (dot(from.along, to.along) < 0.95) t = parameter_at(unit(from.along + to.along), from.t, to.t);
        return stance(t.value_or((from.t + to.t) / 2));
    }
    Stance stance(double t) const {
        const Point speed = speed_at(t);
        const double size = length(speed);
        const double bend = flat_ ? 0 : cross(speed, change_at(t)) / (3 * size * size * size);
        return {t, point_at(pen_.curve, t), speed / size, radius(t), bend, widening_};
    }
    // The place between two others where the curve bends least, if it bends less there than at both.
    Stance least_bent(Stance from, Stance between, Stance to) const {
        const auto less = [](const Stance& a, const Stance& b) { return std::abs(a.bend) < std::abs(b.bend); };
        if (!less(between, from) || !less(between, to)) return between;
        for (int i = 0; i != 12; ++i) {
            const Stance before = stance((from.t + between.t) / 2), after = stance((between.t + to.t) / 2);
            if (less(before, between)) {
                to = std::exchange(between, before);
            } else if (less(after, between)) {
                from = std::exchange(between, after);
            } else {
                from = before;
                to = after;
            }
        }
        return between;
    }
    // Where the curve runs in a direction, between two parameters.
    std::optional<double> parameter_at(Point direction, double from, double to) const {
        const double a = cross(legs_[0], direction), b = cross(legs_[1], direction), c = cross(legs_[2], direction);
        for (const double t : quadratic_roots(a - 2 * b + c, 2 * (b - a), a))
            if (t > from && t < to && dot(speed_at(t), direction) > 0) return t;
        return std::nullopt;
    }

private:
    // In thirds of the derivatives.
    Point speed_at(double t) const {
        const double s = 1 - t;
        return legs_[0] * (s * s) + legs_[1] * (2 * s * t) + legs_[2] * (t * t);
    }
    Point change_at(double t) const { return 2 * ((legs_[1] - legs_[0]) * (1 - t) + (legs_[2] - legs_[1]) * t); }

    double radius(double t) const {
        if (length_ == 0) return pen_.start_radius;
        const double part = arc_length(piece(pen_.curve, 0, t), tolerance_) / length_;
        return std::lerp(pen_.start_radius, pen_.end_radius, part);
    }
    // At a cusp the curve arrives in one direction and leaves in another. `way` is 1 for leaving, else -1.
    Stance stance_beside(double t, double way) const {
        if (length(speed_at(t)) > smallest_speed_) return stance(t);
        Point along = change_at(t) * way;
        if (length(along) <= smallest_speed_) along = legs_[0] - 2 * legs_[1] + legs_[2];
        // Such an end bends without limit; which way, a point close to it tells.
        const double near = stance(t + way * 1e-3).bend;
        const double bend = near == 0 ? 0 : std::copysign(HUGE_VAL, near);
        return {t, point_at(pen_.curve, t), unit(along), radius(t), bend, widening_};
    }

    PenSegment pen_;
    double tolerance_;
    double length_ = 0, widening_ = 0;  // known where the width changes
    double smallest_speed_;
    bool flat_;
    Point legs_[3];
};

template <class Visit>
void CurvePen::for_each_bend(Visit visit) const {
    const auto similar = [](Point p, Point q) {
        const double along = dot(p, q);
        return along > 0 && along * along > 0.5 * dot(p, p) * dot(q, q);
    };
    if (similar(legs_[0], legs_[1]) && similar(legs_[1], legs_[2]) && similar(legs_[0], legs_[2]))
        return visit(stance(0), stance(1));

    double a = cross(legs_[0], legs_[1]), b = cross(legs_[0], legs_[2]), c = cross(legs_[1], legs_[2]);
    Roots<2> cuts = quadratic_roots(a - b + c, b - 2 * a, a);
    if (flat_) {
        const Point way = pen_.curve.end() - pen_.curve.start(), axis = length(way) > smallest_speed_ ? way : legs_[0];
        a = dot(legs_[0], axis), b = dot(legs_[1], axis), c = dot(legs_[2], axis);
        cuts = quadratic_roots(a - 2 * b + c, 2 * (b - a), a);
    }
    // At a cusp, and where a handle has no length, both roots come so close that nothing lies between them.
    double ends[3] = {};
    int count = 0;
    for (const double cut : cuts)
        if (cut - (count ? ends[count - 1] : 0) > 1e-6 && cut < 1 - 1e-6) ends[count++] = cut;
    ends[count++] = 1;
    for (int i = 0; i != count; ++i) {
        Stance from = stance_beside(i ? ends[i - 1] : 0, 1);
        const Stance to = stance_beside(ends[i], -1);
        // Here the curve turns one way, at most once around.
        const double way = stance((from.t + to.t) / 2).bend;
        double angle = std::atan2(cross(from.along, to.along), dot(from.along, to.along));
        if (std::abs(angle) > 0.01 && angle * way < 0) angle += std::copysign(2 * pi, way);
        const int parts = 1 + static_cast<int>(std::abs(angle) / (pi / 2 + 0.01));
        const Point first = from.along;
        for (int k = 1; k < parts; ++k) {
            const double turned = angle * k / parts;
            const Point direction = first * std::cos(turned) + normal(first) * std::sin(turned);
            if (const auto t = parameter_at(direction, from.t, to.t)) {
                const Stance cut = stance(*t);
                visit(from, cut);
                from = cut;
            }
        }
        visit(from, to);
    }
}

// Places spread over the edges of the band, which may be long where the curve itself hardly moves.
class Samples {
public:
    static constexpr int most = 9;

    Samples(const CurvePen& pen, const Stance& from, const Stance& to) {
        stances_[0] = from;
        stances_[1] = to;
        std::array<double, most> gaps;
        const double turning = from.radius + distance(from.at, to.at) / 2;
        const auto measure = [&](int i) {
            const Stance &a = stances_[i], &b = stances_[i + 1];
            gaps[i] = distance(a.at, b.at) + turning * distance(a.along, b.along);
        };
        measure(0);
        for (int count = 2; count != most; ++count) {
            const int widest =
                static_cast<int>(std::max_element(gaps.begin(), gaps.begin() + count - 1) - gaps.begin());
            const Stance middle = pen.middle(stances_[widest], stances_[widest + 1]);
            std::copy_backward(stances_.begin() + widest + 1, stances_.begin() + count, stances_.begin() + count + 1);
            std::copy_backward(gaps.begin() + widest + 1, gaps.begin() + count - 1, gaps.begin() + count);
            stances_[widest + 1] = middle;
            measure(widest);
            measure(widest + 1);
        }
    }
    const Stance* begin() const { return stances_.data(); }
    const Stance* end() const { return begin() + most; }

private:
    std::array<Stance, most> stances_;
};

// ---- The band

class BandTracer {
public:
    BandTracer(Path& outline, const PenStyle& style)
        : outline_(outline), style_(style), edges_{{-1, style.tolerance / 1000}, {1, style.tolerance / 1000}} {}

    void trace(std::span<const PenSegment> line, bool closed);
    void trace_dot(Point center, Point along, double radius);

private:
    // What a join needs to know of a segment.
    struct Traced {
        Stance start, end;
        double length = 0;  // of its chord
        bool is_line = false;
    };

    void trace(const PenSegment& segment);
    void begin_segment(const Traced& segment);
    void trace_bend(const CurvePen& pen, Edge& edge, const Samples& samples, int depth);
    void trace_smooth(const CurvePen& pen, Edge& edge, const Samples& samples, double way, int depth);
    void trace_beyond_center(const CurvePen& pen, Edge& edge, const Stance& from, const Stance& to);
    void join(const Stance& in, const Stance& out, double shortest, bool between_lines, StrokeJoin kind);
    void add_cap(Edge& edge, StrokeCap kind, Point at, Point along, double radius) const;
    void add_arc(Edge& edge, Point center, double angle) const;

    Path& outline_;
    const PenStyle& style_;
    bool only_round_ = false;
    Edge edges_[2];
    std::optional<Traced> first_, last_;
};

// ---- Segments

void BandTracer::begin_segment(const Traced& segment) {
    if (last_)
        join(last_->end, segment.start, std::min(last_->length, segment.length), last_->is_line && segment.is_line,
             style_.join);
    if (!first_) first_ = segment;
    last_ = segment;
}

void BandTracer::trace(const PenSegment& segment) {
    const double chord = distance(segment.curve.start(), segment.curve.end());
    if (segment.curve.is_line()) {
        const Point from = segment.curve.start(), to = segment.curve.end(), along = unit(to - from);
        const Stance start{0, from, along, segment.start_radius}, end{1, to, along, segment.end_radius};
        begin_segment({start, end, chord, true});
        for (Edge& edge : edges_) {
            edge.begin_line(start.edge(edge.side));
            edge.line_to(end.edge(edge.side));
        }
        return;
    }
    const CurvePen pen(segment, style_.tolerance);
    bool first = true;
    pen.for_each_bend([&](const Stance& from, const Stance& to) {
        if (first) {
            begin_segment({from, to, chord});
            for (Edge& edge : edges_)
                if (edge.path.empty()) edge.line_to(from.edge(edge.side));
        } else if (dot(last_->end.along, from.along) < 0.5) {
            join(last_->end, from, 0, false, StrokeJoin::round);  // a cusp
        }
        first = false;
        const Samples samples(pen, from, to);
        for (Edge& edge : edges_) trace_bend(pen, edge, samples, 10);
        last_->end = to;
    });
}

void BandTracer::trace_bend(const CurvePen& pen, Edge& edge, const Samples& samples, int depth) {
    const auto beyond = [&](const Stance& stance) { return stance.beyond_center(edge.side); };
    if (std::none_of(samples.begin(), samples.end(), beyond)) return trace_smooth(pen, edge, samples, 1, depth);

    // Parts beyond the centre and others take turns.
    Stance start = *samples.begin();
    const auto trace_until = [&](const Stance& end, bool is_beyond) {
        if (is_beyond || depth == 0) {
            trace_beyond_center(pen, edge, start, end);
        } else {
            trace_bend(pen, edge, Samples(pen, start, end), depth - 1);
        }
        start = end;
    };
    for (const Stance* next = samples.begin() + 1; next != samples.end(); ++next) {
        const bool was_beyond = beyond(next[-1]);
        if (was_beyond == beyond(*next)) continue;
        double inside = next->t, outside = next[-1].t;
        if (was_beyond) std::swap(inside, outside);
        for (int i = 0; i != 20; ++i) {
            const double half = (inside + outside) / 2;
            (beyond(pen.stance(half)) ? inside : outside) = half;
        }
        const Stance& known = was_beyond ? *next : next[-1];
        trace_until(outside == known.t ? known : pen.stance(outside), was_beyond);
    }
    trace_until(samples.end()[-1], beyond(samples.end()[-1]));
}

// `way` is -1 beyond the centre, where the edge runs back.
void BandTracer::trace_smooth(const CurvePen& pen, Edge& edge, const Samples& samples, double way, int depth) {
    std::array<Point, Samples::most> points;
    std::ranges::transform(samples, points.begin(), [&](const Stance& stance) { return stance.edge(edge.side); });
    const Stance &from = *samples.begin(), &to = samples.end()[-1];
    const CurveFit fit = fit_points(points, from.edge_direction(edge.side) * way, to.edge_direction(edge.side) * way,
                                    style_.tolerance / 2);
    if (fit.error < 0.7 * style_.tolerance || depth == 0) return edge.curve_to(fit.curve);
    const Stance middle = pen.middle(from, to);
    for (const Samples& half : {Samples(pen, from, middle), Samples(pen, middle, to)})
        way > 0 ? trace_bend(pen, edge, half, depth - 1) : trace_smooth(pen, edge, half, way, depth - 1);
}

void BandTracer::trace_beyond_center(const CurvePen& pen, Edge& edge, const Stance& from, const Stance& to) {
    const Point start = from.edge(edge.side), end = to.edge(edge.side);
    if (distance(start, end) < style_.tolerance / 2) return edge.line_to(end);

    // The centre moves along smooth arcs, whose chords only add to the band, and turns back where the curve bends
    // least.
    const Samples samples(pen, from, to);
    std::vector<Point> centers{from.inner_edge(edge.side)};
    for (const Stance* stance = samples.begin() + 1; stance != samples.end() - 1; ++stance)
        centers.push_back(pen.least_bent(stance[-1], stance[0], stance[1]).inner_edge(edge.side));
    centers.push_back(to.inner_edge(edge.side));
    for (const Point center : centers) edge.line_to(center);
    if (only_round_) return;  // all that a round pen covers beyond the centre, it covers from elsewhere too

    Edge rest{edge.side, edge.same};
    trace_smooth(pen, rest, samples, -1, 6);
    for (std::size_t i = centers.size(); i != 0; --i) rest.line_to(centers[i - 1]);
    rest.path.push_back(close_path());
    const Point middle = centers[centers.size() / 2];
    if (cross(start - middle, end - middle) < 0) rest.path = reversed(rest.path);
    outline_.insert(outline_.end(), rest.path.begin(), rest.path.end());
}

// ---- Joins and caps

void BandTracer::join(const Stance& in, const Stance& out, double shortest, bool between_lines, StrokeJoin kind) {
    const double radius = in.radius, turn = cross(in.along, out.along), straight = dot(in.along, out.along);
    Edge &inner = edges_[turn > 0], &outer = edges_[turn <= 0];
    // Where both edges would meet if they ran on, as a way from the point of the line.
    const Point tip = (normal(in.along) + normal(out.along)) * (radius / (1 + straight));
    const bool slight = straight > 0 && radius * turn * turn < style_.tolerance;
    // A miter's length over the width is one over the cosine of half the turn.
    const bool pointed =
        slight || (kind == StrokeJoin::miter && style_.miter_limit * style_.miter_limit * (1 + straight) >= 2);

    if (between_lines && in.radius == out.radius && straight > -0.9 &&
        radius * std::abs(turn) <= shortest / 2 * (1 + straight)) {
        inner.turn_at(in.at + tip * inner.side);
        if (pointed) return outer.turn_at(in.at + tip * outer.side);
    } else if (!slight || radius * std::abs(turn) > shortest) {
        // Both segments cover their part of the inner side from the line on.
        inner.line_to(in.at);
    }
    if (slight) return;
    outer.line_to(in.edge(outer.side));
    if (pointed) outer.line_to(in.at + tip * outer.side);
    if (kind == StrokeJoin::round) add_arc(outer, in.at, -outer.side * std::abs(std::atan2(turn, straight)));
    outer.line_to(out.edge(outer.side));
}

void BandTracer::add_arc(Edge& edge, Point center, double angle) const {
    const Point from = edge.end - center;
    // A quarter circle strays by 0.00027 of its radius, a smaller arc by the sixth power less.
    const double share = 0.000273 * length(from) / style_.tolerance;
    const double quarters = std::abs(angle) / (pi / 2) * (share > 1 ? std::pow(share, 1.0 / 6) : 1);
    const int count = static_cast<int>(std::ceil(quarters - 1e-6));
    const double step = angle / count, arm = 4.0 / 3 * std::tan(step / 4);
    Point start = from;
    for (int i = 1; i <= count; ++i) {
        const Point end = from * std::cos(step * i) + normal(from) * std::sin(step * i);
        edge.curve_to(
            cubic(edge.end, center + start + normal(start) * arm, center + end - normal(end) * arm, center + end));
        start = end;
    }
}

// From the edge on the right of the direction around the end.
void BandTracer::add_cap(Edge& edge, StrokeCap kind, Point at, Point along, double radius) const {
    const Point aside = normal(along) * radius, ahead = along * radius;
    switch (kind) {
        case StrokeCap::butt: break;
        case StrokeCap::round: add_arc(edge, at, pi); break;
        case StrokeCap::square:
            edge.line_to(at + ahead - aside);
            edge.line_to(at + ahead + aside);
            break;
    }
}

// ---- Lines

void BandTracer::trace(std::span<const PenSegment> line, bool closed) {
    only_round_ = style_.join == StrokeJoin::round &&
                  (closed || (style_.start_cap == StrokeCap::round && style_.end_cap == StrokeCap::round));
    for (const PenSegment& segment : line) trace(segment);
    auto& [right, left] = edges_;
    if (closed) {
        begin_segment(*first_);
        for (Edge& edge : edges_)
            if (edge.turned) edge.path.front().points[0] = edge.end;
        right.path.push_back(close_path());
        right.path.push_back(move_to(left.end));
    } else {
        for (Edge& edge : edges_) edge.line_to(last_->end.edge(edge.side));
        add_cap(right, style_.end_cap, last_->end.at, last_->end.along, last_->end.radius);
        right.line_to(left.end);
    }
    append_backwards(right.path, left.path);
    right.end = end_of(left.path.front());
    if (!closed) add_cap(right, style_.start_cap, first_->start.at, -first_->start.along, first_->start.radius);
    right.path.push_back(close_path());
    outline_.insert(outline_.end(), right.path.begin(), right.path.end());
}

void BandTracer::trace_dot(Point center, Point along, double radius) {
    if (style_.start_cap == StrokeCap::butt && style_.end_cap == StrokeCap::butt) return;
    Edge& edge = edges_[0];
    edge.line_to(center - normal(along) * radius);
    add_cap(edge, style_.end_cap, center, along, radius);
    edge.line_to(center + normal(along) * radius);
    add_cap(edge, style_.start_cap, center, -along, radius);
    edge.path.push_back(close_path());
    outline_.insert(outline_.end(), edge.path.begin(), edge.path.end());
}

}  // namespace

void append_band(Path& outline, std::span<const PenSegment> line, bool closed, const PenStyle& style) {
    BandTracer(outline, style).trace(line, closed);
}

void append_dot(Path& outline, Point center, Point direction, double radius, const PenStyle& style) {
    BandTracer(outline, style).trace_dot(center, direction, radius);
}
