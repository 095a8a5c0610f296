#include "geometry/simplify.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "geometry/curve.h"
#include "geometry/path_testing.h"

namespace {

TEST(Simplify, KeepsStraightLines) {
    const struct {
        const char* name;
        const char* path;
        double tolerance;
        const char* expected;
    } cases[] = {
        {"small bends go", "M0,0 L1,0.01 L2,0 L3,5 L4,0", 0.1, "M0,0 L2,0 L3,5 L4,0"},
        {"closed stays closed", "M0,0 L1,0.01 L2,0 L3,5 L4,0 Z", 0.1, "M0,0 L2,0 L3,5 L4,0 Z"},
        {"no tolerance is a tiny one", "M0,0 L1,0.01 L2,0 L3,0 L3,0", -5, "M0,0 L1,0.01 L2,0 L3,0"},
        {"no number is a tolerance of one", "M0,0 L5,0.9 L10,0 L15,1.1 L20,0", std::nan(""), "M0,0 L15,1.1 L20,0"},
        {"unusable coordinates", "M0,0 L1e10,0", 1, ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(text_of(simplify_path(path_of(c.path), c.tolerance, true)), c.expected) << c.name;
}

TEST(Simplify, LeavesOutCrumbs) {
    const struct {
        const char* name;
        const char* path;
        const char* expected;
    } cases[] = {
        {"lines meet where they lead", "M0,0 L5,0 L5.01,0.02 L5.01,5 Z", "M0,0 L5.01,0 L5.01,5 Z"},
        {"across the start", "M5,0.01 L5,5 L0,5 L0,0 L4.99,0 Z", "M5,0 L5,5 L0,5 L0,0 L5,0 Z"},
        {"several in a row", "M0,0 L5,0 L5,0.01 L5.01,0.01 L9,0", "M0,0 L5,0 L9,0"},
        {"short handles keep their direction", "M0,0 L5,0 L5,0.01 C5.1,0.01 9,4 9,5", "M0,0 L5,0 C5.1,0 9,4 9,5"},
        {"a loop may meet itself", "M0,0 C9,0 0,9 0,0.01 Z", "M0,0 C9,0 0,8.99 0,0 Z"},
        {"thin tips stay", "M0,0 L5,0 L5,0.01 L0,0.01 Z", ""},
        {"open ends stay", "M0,0 L0.01,0 L5,0 L5.01,0", ""},
        {"dots stay", "M5,5 L5.01,5 Z M7,7 Z", ""},
        {"steps stay", "M0,0 L5,0 L5,0.02 L9,0.02", ""},
    };
    for (const auto& c : cases) {
        const Path path = path_of(c.path);
        EXPECT_EQ(text_of(without_crumbs(path, 0.03, 0.02)), *c.expected ? c.expected : text_of(path)) << c.name;
    }
}

// What a hand draws: many points, none quite in its place.
Path drawn(int count, bool closed, const std::function<Point(double)>& at) {
    std::mt19937 random(3);
    std::normal_distribution<double> slip(0, 0.3);
    Path path;
    for (int i = 0; i != count; ++i) {
        const Point point =
            at(static_cast<double>(i) / (closed ? count : count - 1)) + Point{slip(random), slip(random)};
        path.push_back(i ? line_to(point) : move_to(point));
    }
    if (closed) path.push_back(close_path());
    return path;
}

TEST(Simplify, FindsCurvesAndCorners) {
    const auto ellipse = [](double t) { return Point{60 * std::cos(t * 6.2832), 40 * std::sin(t * 6.2832)}; };
    const auto corner = [](double t) { return Point{t * 120, 100 - std::abs(t - 0.5) * 200}; };
    const auto straight = [](double t) { return Point{t * 200, t * 100}; };
    const struct {
        const char* name;
        Path path;
        const char* verbs;
    } cases[] = {
        {"a drawn ellipse", drawn(40, true, ellipse), "MCCZ"},
        {"a drawn corner", drawn(101, false, corner), "MLL"},
        {"a drawn line", drawn(50, false, straight), "ML"},
        {"a rectangle with round corners",
         path_of("M0,15 C0,7 7,0 15,0 L85,0 C93,0 100,7 100,15 L100,45 C100,53 93,60 85,60 L15,60 C7,60 0,53 0,45 Z"),
         "MCLCLCLCZ"},
        {"points between lines", path_of("M0,0 L50,0 L100,0 L100,50 L100,100 Z"), "MLLZ"},
        {"halves of a curve", path_of("M0,0 C0,5 2.5,7.5 5,7.5 C7.5,7.5 10,5 10,0"), "MC"},
        {"a dot", path_of("M5,5 L5,5 M7,7 Z"), "MLMZ"},
    };
    for (const auto& c : cases) {
        std::string verbs;
        for (const PathElement& element : simplify_path(c.path, 1.5, false))
            verbs += "MLQCZ"[static_cast<int>(element.verb)];
        EXPECT_EQ(verbs, c.verbs) << c.name;
    }
}

TEST(Simplify, StaysWithinTheTolerance) {
    const auto strays = [](const Path& path, const Path& from) {
        double farthest = 0;
        for (const Polyline& polyline : flatten(path, 0.01))
            for (const Point point : polyline.points) {
                double nearest = HUGE_VAL;
                for_each_segment(from, [&](const Segment& segment) {
                    nearest = std::min(nearest, nearest_point(segment, point, 1e-6).distance_squared);
                });
                farthest = std::max(farthest, nearest);
            }
        return std::sqrt(farthest);
    };
    std::mt19937 random(5);
    std::uniform_real_distribution<double> any(0, 100), step(-8, 8);
    for (int i = 0; i != 60; ++i) {
        Path path{move_to({any(random), any(random)})};
        Point way{step(random), step(random)};
        for (int k = 0; k != 40; ++k) {
            const Point from = end_of(path.back()), to = from + way;
            const Point next =
                i % 2 ? way + Point{step(random), step(random)} * 0.5 : Point{step(random), step(random)};
            path.push_back(k % 5 < i % 6 ? line_to(to) : cubic_to(from + way * 0.4, to - next * 0.4, to));
            way = next;
        }
        if (i % 3 == 0) path.push_back(close_path());
        const double tolerance = i % 4 ? 0.5 : 0.05;
        const Path simple = fit_smooth_path(path, tolerance);
        EXPECT_LE(simple.size(), path.size());
        EXPECT_LE(strays(path, simple), tolerance * 1.1) << text_of(path);
        EXPECT_LE(strays(simple, path), tolerance * 1.1) << text_of(path);
    }
}

}  // namespace
