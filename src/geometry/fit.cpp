#include "geometry/fit.h"

#include <array>
#include <cassert>

namespace {

// A cubic as a polynomial, which is found sooner.
struct Cubic {
    Point a, b, c, d;

    explicit Cubic(const Segment& s)
        : a(s.points[0]),
          b(3 * (s.points[1] - a)),
          c(3 * (s.points[2] - s.points[1]) - b),
          d(s.points[3] - a - b - c) {}
    Point at(double t) const { return a + t * (b + t * (c + t * d)); }
    Point speed(double t) const { return b + t * (2 * c + 3 * t * d); }
};

}  // namespace

CurveFit fit_points(std::span<const Point> points, Point leaving, Point arriving, double accuracy) {
    constexpr std::size_t most = 64;
    assert(points.size() >= 2 && points.size() <= most);
    const std::size_t last = points.size() - 1;
    const Point start = points.front(), end = points.back();

    std::array<double, most> places;  // parameters at which the curve should pass the points
    double whole = 0;
    places[0] = 0;
    for (std::size_t i = 1; i <= last; ++i) {
        whole += distance(points[i - 1], points[i]);
        places[i] = whole;
    }
    const CurveFit straight{as_cubic(line(start, end)), HUGE_VAL};
    if (whole <= 1e-12 * (std::abs(start.x) + std::abs(start.y))) return {straight.curve, 0};
    for (std::size_t i = 1; i < last; ++i) places[i] /= whole;

    // Only the lengths of both handles are unknown. What counts is the distance across the curve: points may slide
    // along it, so each round moves their parameters too.
    double arms[] = {whole / 3, whole / 3};
    CurveFit best = straight;
    for (int round = 0; round != 10; ++round) {
        const Segment curve = cubic(start, start + leaving * arms[0], end - arriving * arms[1], end);
        const Cubic quick(curve);
        double error = 0, a = 0, b = 0, c = 0, to_first = 0, to_second = 0;
        for (std::size_t i = 1; i < last; ++i) {
            const double t = places[i], s = 1 - t;
            const Point miss = points[i] - quick.at(t), along = quick.speed(t);
            const double per_speed = 1 / std::max(dot(along, along), 1e-300), across = cross(along, miss);
            places[i] = std::clamp(t + dot(miss, along) * per_speed, 0.0, 1.0);
            error = std::max(error, across * across * per_speed);

            const double first = 3 * t * s * s * cross(along, leaving),
                         second = -3 * t * t * s * cross(along, arriving);
            a += first * first * per_speed;
            b += first * second * per_speed;
            c += second * second * per_speed;
            to_first += first * across * per_speed;
            to_second += second * across * per_speed;
        }
        error = std::sqrt(error);
        const bool slow = error > best.error * 0.9;
        if (error < best.error) best = {curve, error};
        if (error <= accuracy || (round > 1 && slow)) break;
        // Where the curve is almost straight, its handles hardly matter. Without the damping they would jump, and
        // without the pull to a third of the way they would follow each tremble of a hand, up to cusps.
        const double damping = 1e-4 * (a + c) + 1e-12, pull = 1000 * (accuracy / whole) * (accuracy / whole);
        a += damping + pull;
        c += damping + pull;
        to_first += pull * (whole / 3 - arms[0]);
        to_second += pull * (whole / 3 - arms[1]);
        const double determinant = a * c - b * b;
        arms[0] = std::clamp(arms[0] + (to_first * c - to_second * b) / determinant, 0.0, whole);
        arms[1] = std::clamp(arms[1] + (to_second * a - to_first * b) / determinant, 0.0, whole);
    }
    // So far the parameters were on their way, and the error was an estimate.
    const Cubic curve(best.curve);
    double error = 0;
    for (std::size_t i = 1; i < last; ++i) {
        double t = places[i];
        Point miss;
        for (int round = 0; round != 3; ++round) {
            const Point along = curve.speed(t);
            miss = points[i] - curve.at(t);
            t = std::clamp(t + dot(miss, along) / std::max(dot(along, along), 1e-300), 0.0, 1.0);
        }
        error = std::max(error, dot(miss, miss));
    }
    best.error = std::sqrt(error);
    return best;
}

std::optional<Segment> fit_cubic(std::span<const Segment> segments, double accuracy) {
    constexpr int samples = 16;
    std::vector<Point> points{segments.front().start()};
    const std::size_t step = (segments.size() * samples + 62) / 63;
    for (std::size_t i = step; i < segments.size() * samples; i += step)
        points.push_back(point_at(segments[i / samples], static_cast<double>(i % samples) / samples));
    points.push_back(segments.back().end());
    const CurveFit fit =
        fit_points(points, segment_unit_tangent(segments.front(), 0), segment_unit_tangent(segments.back(), 1), 0);
    if (!(fit.error <= accuracy)) return std::nullopt;
    return fit.curve;
}
