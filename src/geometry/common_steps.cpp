#include "geometry/common_steps.h"

namespace {

// A parameter that all parts of one curve share, up to its sign: t = origin + common / scale.
struct CommonParameter {
    double origin = 0, scale = 0;
    // How long the second derivative is: hypot(growth * common, bend).
    double growth = 0, bend = 0;
};

CommonParameter common_parameter(const Segment& segment) {
    if (segment.is_line()) return {};
    // a t³ + b t² + c t
    const Segment curve = as_cubic(segment);
    const Point* p = curve.points;
    const Point a = p[3] - p[0] + 3 * (p[1] - p[2]), b = 3 * (p[0] - 2 * p[1] + p[2]), c = 3 * (p[1] - p[0]);
    const double a_size = length(a), b_size = length(b);
    if (segment.degree == 3 && a_size > 1e-7 * b_size) {
        // At the origin the second derivative stands square on the third, which becomes 6 long.
        const double origin = -dot(a, b) / (3 * a_size * a_size), scale = std::cbrt(a_size);
        return {origin, scale, 6, length(2 * b + 6 * origin * a) / (scale * scale)};
    }
    // A parabola: at the origin the first derivative stands square on the second, which becomes 2 long.
    if (b_size > 1e-12) return {-dot(b, c) / (2 * b_size * b_size), std::sqrt(b_size), 0, 2};
    return {};
}

struct Stepping {
    const CommonParameter& parameter;
    double tolerance;
    double start, end;
    std::vector<double>& steps;

    // Halves an interval until its chord is near enough, and adds the ends of what remains.
    void add(double from, double to) {
        if (to <= start || from >= end) return;
        const double far = std::max(std::abs(from), std::abs(to)), size = to - from;
        if (size * size * std::hypot(parameter.growth * far, parameter.bend) > 8 * tolerance) {
            add(from, (from + to) / 2);
            add((from + to) / 2, to);
        } else if (const double t = parameter.origin + to / parameter.scale; t > 0 && t < 1) {
            steps.push_back(t);
        }
    }
};

}  // namespace

void common_steps(const Segment& segment, double tolerance, std::vector<double>& steps) {
    const CommonParameter parameter = common_parameter(segment);
    if (parameter.scale == 0) return;
    const double start = -parameter.origin * parameter.scale, end = start + parameter.scale;
    // All curves halve the same intervals: those between multiples of a power of two.
    const double size = std::exp2(std::ceil(std::log2(end - start)));
    Stepping stepping{parameter, tolerance, start, end, steps};
    for (double from = std::floor(start / size) * size; from < end; from += size) stepping.add(from, from + size);
}
