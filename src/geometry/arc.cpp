#include "geometry/arc.h"

#include <numbers>

using std::numbers::pi;

Point point_at(const Arc& arc, double angle) {
    const double x = arc.rx * std::cos(angle), y = arc.ry * std::sin(angle);
    if (arc.rotation == 0) return arc.center + Point{x, y};
    const double cosine = std::cos(arc.rotation), sine = std::sin(arc.rotation);
    return arc.center + Point{x * cosine - y * sine, x * sine + y * cosine};
}

void append_arc(Path& path, const Arc& arc, double tolerance) {
    // The error of a piece shrinks with the sixth power of its angle.
    const double size = 1.1163 * std::max(arc.rx, arc.ry) / tolerance;
    const double for_full_turn = std::isfinite(size) ? std::max(3.999999, std::pow(size, 1.0 / 6)) : 3.999999;
    const double wanted = std::ceil(for_full_turn * std::abs(arc.sweep) / (2 * pi));
    const int count = wanted > 0 ? static_cast<int>(std::min(wanted, 1000.0)) : 0;
    const double step = arc.sweep / count;
    const double arm = 4.0 / 3 * std::tan(step / 4);
    for (int i = 0; i != count; ++i) {
        const double from = arc.start + i * step, to = from + step;
        const Point start = point_at(arc, from), end = point_at(arc, to);
        const Point along_start = point_at(arc, from + pi / 2) - arc.center;
        const Point along_end = point_at(arc, to + pi / 2) - arc.center;
        path.push_back(cubic_to(start + along_start * arm, end - along_end * arm, end));
    }
}

Path circle(Point center, double radius, double tolerance) {
    int count = 4;
    double arm = 0.551915024494;  // of four arcs, the one that strays least
    if (radius / tolerance >= 5099.959200326397) {
        const double for_quarter = std::pow(1.1163 * radius / tolerance, 1.0 / 6) / 4;
        count = 4 * static_cast<int>(std::min(std::ceil(for_quarter), 250.0));
        arm = 4.0 / 3 * std::tan(pi / (2 * count));
    }
    const Point first = center + Point{radius, 0};
    Path path{move_to(first)};
    Point start{1, 0};
    for (int i = 1; i <= count; ++i) {
        const double angle = 2 * pi * i / count;
        const Point end = i == count ? Point{1, 0} : Point{std::cos(angle), std::sin(angle)};
        const Point control1 = start + Point{-start.y, start.x} * arm, control2 = end - Point{-end.y, end.x} * arm;
        path.push_back(cubic_to(center + control1 * radius, center + control2 * radius, center + end * radius));
        start = end;
    }
    path.push_back(close_path());
    return path;
}
