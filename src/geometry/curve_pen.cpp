#include "geometry/curve_pen.h"

#include <numbers>
#include <utility>

using std::numbers::pi;

CurvePen::CurvePen(const PenSegment& segment, double tolerance) : pen_(segment), tolerance_(tolerance) {
    pen_.curve = as_cubic(segment.curve);
    Point* p = pen_.curve.points;
    // Handles too short to see only spoil the direction.
    if (distance(p[0], p[1]) < tolerance / 100) p[1] = p[0];
    if (distance(p[2], p[3]) < tolerance / 100) p[2] = p[3];
    for (int i = 0; i != 3; ++i) {
        legs_[i] = p[i + 1] - p[i];
        if (dot(legs_[i], legs_[i]) > dot(longest_, longest_)) longest_ = legs_[i];
    }
    smallest_speed_ = 1e-6 * length(longest_);
    const auto aside = [&](Point p) { return std::abs(cross(longest_, p)); };
    flat_ = std::max({aside(legs_[0]), aside(legs_[1]), aside(legs_[2])}) < tolerance / 100 * length(longest_);
    if (pen_.start_radius != pen_.end_radius) {
        length_ = arc_length(pen_.curve, tolerance);
        widening_ = (pen_.end_radius - pen_.start_radius) / length_;
    }
}

std::vector<Bend> CurvePen::bends() const {
    const auto similar = [](Point p, Point q) {
        const double along = dot(p, q);
        return along > 0 && along * along > 0.5 * dot(p, p) * dot(q, q);
    };
    if (similar(legs_[0], legs_[1]) && similar(legs_[1], legs_[2]) && similar(legs_[0], legs_[2]))
        return {{stance(0), stance(1)}};

    double a = cross(legs_[0], legs_[1]), b = cross(legs_[0], legs_[2]), c = cross(legs_[1], legs_[2]);
    Roots<2> cuts = quadratic_roots(a - b + c, b - 2 * a, a);
    if (flat_) {
        // It may still run back and forth.
        a = dot(legs_[0], longest_), b = dot(legs_[1], longest_), c = dot(legs_[2], longest_);
        cuts = quadratic_roots(a - 2 * b + c, 2 * (b - a), a);
    }
    // At a cusp, and where a handle has no length, both roots come so close that nothing lies between them.
    std::vector<Bend> result;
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
                result.push_back({from, cut});
                from = cut;
            }
        }
        result.push_back({from, to});
    }
    return result;
}

Stance CurvePen::least_bent(Stance from, Stance between, Stance to) const {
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
