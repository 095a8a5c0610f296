#include "geometry/path_data.h"

#include <gtest/gtest.h>

#include "json/record.h"

namespace {

std::string rewritten(std::string_view text) {
    const auto path = json::read<Path>(json::write(std::string(text)));
    if (!path) return path.error().message;
    std::string data;
    append_path_data(data, *path);
    return data;
}

TEST(PathData, IsReadAsDrawnAndWrittenPlainly) {
    const struct {
        std::string_view text, result;
    } cases[] = {
        {"", ""},
        {"M0,0 Q1,2 3,4 C0.1,-0.5 2,2 1e-7,4 Z", "M0,0 Q1,2 3,4 C0.1,-0.5 2,2 0.0000001,4 Z"},
        {"m10 10 20 0 0 20 z", "M10,10 L30,10 L30,30 Z"},
        {"M0,0H50V50h-5v-.5.5", "M0,0 L50,0 L50,50 L45,50 L45,49.5 L45,50"},
        {"M0 0C1 1 2 2 3 3S5 5 6 6s1 1 2 2", "M0,0 C1,1 2,2 3,3 C4,4 5,5 6,6 C7,7 7,7 8,8"},
        {"M0 0Q1 1 2 0T4 0t2 0", "M0,0 Q1,1 2,0 Q3,-1 4,0 Q5,1 6,0"},
        {"M0 0S5 5 6 6T8 8", "M0,0 C0,0 5,5 6,6 Q6,6 8,8"},
        // What is closed starts again where it began.
        {"M5,5 L10,0 Z Z l1,1", "M5,5 L10,0 Z M5,5 Z M5,5 L6,6"},
        {"M0,0 A0,10 0 0 1 20,0", "M0,0 L20,0"},
        // Whatever begins no command ends the path.
        {"M0,0 L10,10 ;rest", "M0,0 L10,10"},
        {"M0,0 L10,10 +5,5", "M0,0 L10,10"},
        {"M0,0 L10,10 Z 5,5", "M0,0 L10,10 Z"},
        {"#M0,0", ""},
        {"L10,10", "Uninitialized path (missing moveto command)"},
        {"M0,0 X5", "Unknown command, \"X\""},
        {"M0,0 L10", "Unexpected EOF"},
        {"M0,0 L10,x", "Unable to parse a number"},
        {"M0,0 L1000000000,0", "M0,0 L1000000000,0"},
        {"M0,0 L2000000000,0", "path has unusable coordinates"},
        {"M0,0 L1e999,0", "path has unusable coordinates"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(rewritten(text), result) << text;

    Path before_mistake;
    EXPECT_FALSE(read_path_data("M0,0 L1,1 Lx", before_mistake));
    EXPECT_EQ(before_mistake, (Path{move_to({0, 0}), line_to({1, 1})}));
}

TEST(PathData, ArcsBecomeCurves) {
    const struct {
        const char* text;
        double distance;  // of every point from the center
        Point center, passes;
    } cases[] = {
        {"M0,0 A10,10 0 0 1 20,0", 10, {10, 0}, {10, -10}},
        {"M0,0 a10,10 0 0 0 20,0", 10, {10, 0}, {10, 10}},
        {"M0,0 A1,1 0 0120,0", 10, {10, 0}, {10, -10}},  // too small radii grow; flags may touch
        {"M10,0 A10,10 0 1 1 0,-10", 10, {0, 0}, {-10, 0}},
        {"M10,0 A10,10 0 0 0 0,-10", 10, {0, 0}, {7.0710678, -7.0710678}},
    };
    for (const auto& c : cases) {
        Path path;
        ASSERT_TRUE(read_path_data(c.text, path)) << c.text;
        double nearest = 1e9;
        Point from = path[0].points[0];
        for (std::size_t i = 1; i != path.size(); ++i) {
            const auto& [a, b, to] = path[i].points;
            for (double t = 0; t <= 1; t += 1.0 / 64) {
                const Point p =
                    lerp(lerp(lerp(from, a, t), lerp(a, b, t), t), lerp(lerp(a, b, t), lerp(b, to, t), t), t);
                EXPECT_NEAR(distance(p, c.center), c.distance, 0.1) << c.text;
                nearest = std::min(nearest, distance(p, c.passes));
            }
            from = to;
        }
        EXPECT_LT(nearest, 0.5) << c.text;
    }
    EXPECT_EQ(rewritten("M0,0 A20,10 90 0 1 20,0").substr(0, 6), "M0,0 C");
}

// A drawing with such a path would be saved and never open again.
TEST(PathData, WritesNothingThatDoesNotRead) {
    std::string text;
    append_path_data(text, {move_to({std::nan(""), -1e300}), line_to({INFINITY, 5e-324})});
    Path path;
    EXPECT_TRUE(read_path_data(text, path));
    EXPECT_EQ(path, (Path{move_to({0, -1e9}), line_to({1e9, 5e-324})}));
}

}  // namespace
