#include "geometry/curve_pen.h"

#include <numbers>
#include <utility>

#include "geometry/hermite.h"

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
    if (!pen_.is_even()) length_ = arc_length(pen_.curve, tolerance);
}

CurvePen::Width CurvePen::width_at(double t) const {
    if (length_ == 0) return {pen_.start_radius, 0};
    const double part = arc_length(piece(pen_.curve, 0, t), tolerance_) / length_;
    const Hermite radius{
        pen_.start_radius, pen_.end_radius, pen_.start_widening * length_, pen_.end_widening * length_};
    return {radius.at(part), radius.slope(part) / length_};
}

std::vector<CurvePen::Cut> CurvePen::cuts() const {
    std::vector<Cut> result;
    // Where the curve is slowest, it may turn around while it moves less than can be seen: a cusp.
    for (const double t : turns_of_speed(pen_.curve)) {
        const double unseen = tolerance_ / 300, speed = length(speed_at(t));
        const double reach = 2 * unseen / (speed + std::sqrt(speed * speed + 2 * length(change_at(t)) * unseen));
        const Cut cut{std::max(t - reach, 0.0), std::min(t + reach, 1.0)};
        if (dot(stance(cut.from, 1).along, stance(cut.to, -1).along) < 0.9) result.push_back(cut);
    }
    const double a = cross(legs_[0], legs_[1]), b = cross(legs_[0], legs_[2]), c = cross(legs_[1], legs_[2]);
    for (const double t : quadratic_roots(a - b + c, b - 2 * a, a)) result.push_back({t, t});  // inflections
    std::ranges::sort(result, {}, &Cut::from);
    result.push_back({1, 1});
    return result;
}

std::vector<Bend> CurvePen::bends() const {
    const auto similar = [](Point p, Point q) {
        const double along = dot(p, q);
        return along > 0 && along * along > 0.5 * dot(p, p) * dot(q, q);
    };
    if (similar(legs_[0], legs_[1]) && similar(legs_[1], legs_[2]) && similar(legs_[0], legs_[2]))
        return {{stance(0), stance(1)}};

    std::vector<Bend> result;
    double start = 0;
    for (const Cut& cut : cuts()) {
        if (cut.from - start > 1e-9) {
            Stance from = stance(start, 1);
            const Stance to = stance(cut.from, -1);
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
                    const Stance middle = stance(*t);
                    result.push_back({from, middle});
                    from = middle;
                }
            }
            result.push_back({from, to});
        }
        start = std::max(start, cut.to);
    }
    return result;
}

Stance CurvePen::resting_stance(double t, double way) const {
    Point along = change_at(t) * way;
    if (length(along) <= smallest_speed_) along = legs_[0] - 2 * legs_[1] + legs_[2];
    // Here the curve bends without limit; which way, a point close by tells, unless it rests there too.
    const double beside = t + way * 1e-3;
    const double near = length(speed_at(beside)) > smallest_speed_ ? stance(beside, way).bend : 0;
    const double bend = near == 0 ? 0 : std::copysign(HUGE_VAL, near);
    const Width width = width_at(t);
    return {t, point_at(pen_.curve, t), unit(along), width.radius, bend, width.widening};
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
