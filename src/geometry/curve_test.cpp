#include "geometry/curve.h"

#include <gtest/gtest.h>

#include <random>

#include "geometry/path_bounds.h"
#include "geometry/path_testing.h"

namespace {

TEST(Paths, AreMadeSafe) {
    const struct {
        const char* path;
        const char* expected;
    } cases[] = {
        {"M1,2 L3,4 Z L5,6", "M1,2 L3,4 Z M1,2 L5,6"},
        {"L3,4", "M0,0 L3,4"},
        {"Z M1,1 M2,2 Z Z", "M1,1 M2,2 Z"},
        {"M1e9,-1e9", "M1000000000,-1000000000"},
        {"", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(text_of(*sanitize_path(path_of(c.path))), c.expected);
    for (const double bad : {1.0000001e9, std::nan(""), HUGE_VAL})
        EXPECT_FALSE(sanitize_path(Path{move_to({0, 0}), line_to({0, bad})})) << bad;
    EXPECT_EQ(
        text_of(reversed(path_of("M0,0 L1,0 C2,0 3,0 4,1 Z M5,5 Q6,6 7,5"))), "M4,1 C3,0 2,0 1,0 L0,0 Z M7,5 Q6,6 5,5");
}

// Curves of every kind, among them loops, cusps, and curves that lie on a line.
std::vector<Segment> difficult_curves() {
    std::vector<Segment> curves{
        cubic({0, 0}, {100, 100}, {0, 100}, {100, 0}),
        cubic({0, 0}, {120, 0}, {-20, 0}, {100, 0}),
        cubic({40, 80}, {100, 0}, {80, 0}, {60, 80}),
        cubic({0, 0}, {0, 0}, {50, 80}, {100, 0}),
        cubic({0, 0}, {130, 100}, {-30, 100}, {100, 0}),
        quadratic({0, 0}, {100, 0}, {0, 0}),
        quadratic({0, 0}, {90, 1}, {10, 0}),
        line({3, 4}, {50, 60}),
        cubic({7, 7}, {7, 7}, {7, 7}, {7, 7}),
    };
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(0, 100);
    const auto point = [&] { return Point{any(random), any(random)}; };
    for (int i = 0; i != 200; ++i) {
        const Point a = point(), b = point(), c = point(), d = point();
        curves.push_back(i % 4 ? cubic(a, b, c, d) : quadratic(a, b, c));
    }
    return curves;
}

TEST(Curves, AgreeWithTheirPoints) {
    constexpr int steps = 20000;
    for (const Segment& curve : difficult_curves()) {
        const std::string name = text_of(Path{move_to(curve.start()), element_of(curve)});
        const Point target{31, 47};
        double length_so_far = 0, nearest = HUGE_VAL, half_way = 0;
        Rect box = spanned(curve.start(), curve.start());
        Point last = curve.start();
        for (int i = 0; i <= steps; ++i) {
            const Point at = point_at(curve, double(i) / steps);
            length_so_far += distance(last, at);
            if (2 * i == steps) half_way = length_so_far;
            nearest = std::min(nearest, distance(at, target));
            box = united(box, spanned(at, at));
            last = at;
        }
        EXPECT_NEAR(arc_length(curve, 1e-6), length_so_far, 1e-4) << name;
        EXPECT_NEAR(
            distance(point_at(curve, parameter_at_length(curve, half_way, 1e-6)), point_at(curve, 0.5)), 0, 1e-4)
            << name;
        EXPECT_NEAR(std::sqrt(nearest_point(curve, target, 1e-6).distance_squared), nearest, 1e-4) << name;
        const Rect exact = bounds(curve);
        EXPECT_NEAR(exact.x0, box.x0, 1e-4) << name;
        EXPECT_NEAR(exact.y0, box.y0, 1e-4) << name;
        EXPECT_NEAR(exact.x1, box.x1, 1e-4) << name;
        EXPECT_NEAR(exact.y1, box.y1, 1e-4) << name;

        const Segment part = piece(curve, 0.7, 0.2);
        EXPECT_NEAR(distance(point_at(part, 0.5), point_at(curve, 0.45)), 0, 1e-9) << name;
        std::vector<Point> points{curve.start()};
        flatten(curve, 0.05, points);
        for (std::size_t i = 1; i != points.size(); ++i) {
            const double middle = (i - 0.5) / (points.size() - 1);
            EXPECT_LE(
                nearest_point(line(points[i - 1], points[i]), point_at(curve, middle), 0).distance_squared, 0.0026)
                << name;
        }
    }
}

TEST(Paths, KnowWhatLiesInside) {
    std::mt19937 random(2);
    std::uniform_real_distribution<double> any(0, 100);
    const std::vector<Segment> curves = difficult_curves();
    for (std::size_t i = 2; i < curves.size(); i += 2) {
        Path path{move_to(curves[i].start()),     element_of(curves[i]),     element_of(curves[i - 1]),
                  move_to(curves[i - 2].start()), element_of(curves[i - 2]), close_path()};
        Path flat;
        for (const Polyline& line : flatten(path, 1e-5))
            for (const Point& point : line.points)
                flat.push_back(&point == &line.points[0] ? move_to(point) : line_to(point));
        for (int k = 0; k != 50; ++k) {
            // On a corner's height the half-open rule for shared ends counts.
            const Point at{any(random), k % 5 ? any(random) : curves[i].end().y};
            EXPECT_EQ(winding_number(path, at), winding_number(flat, at))
                << text_of(path) << " at " << at.x << ", " << at.y;
        }
    }
    EXPECT_TRUE(contains(path_of("M0,0 L9,0 L9,9 L0,9 M1,1 L8,1 L8,8 L1,8"), FillRule::non_zero, {5, 5}));
    EXPECT_FALSE(contains(path_of("M0,0 L9,0 L9,9 L0,9 M1,1 L8,1 L8,8 L1,8"), FillRule::even_odd, {5, 5}));
    EXPECT_FALSE(contains(path_of("M5,9 Z M7,8"), FillRule::non_zero, {2, 3})) << "points surround nothing";
}

}  // namespace
