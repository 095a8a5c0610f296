#include "geometry/svg_path.h"

#include <gtest/gtest.h>

#include "geometry/path_bounds.h"

TEST(SvgPath, UnderstandsEveryWayToWriteIt) {
    const Path square = {move_to({1, 1}), line_to({3, 1}), line_to({3, 3}), line_to({1, 3}), close_path()};
    const struct {
        const char *name, *data;
        Path expected;
    } cases[] = {
        {"absolute", "M1 1 L3 1 L3 3 L1 3 Z", square},
        {"relative, packed", "m1 1h2v2h-2z", square},
        {"lines without commands", "M1,1 3,1 3,3 1,3z", square},
        {"numbers that touch", "M1-1.5.5", {move_to({1, -1.5})}},
        {"a smooth curve mirrors the control before it",
         "M0 0C0 1 1 2 2 2S4 1 4 0",
         {move_to({0, 0}), cubic_to({0, 1}, {1, 2}, {2, 2}), cubic_to({3, 2}, {4, 1}, {4, 0})}},
        {"a new subpath after closing starts where the last one did",
         "M1 1h1zh2",
         {move_to({1, 1}), line_to({2, 1}), close_path(), move_to({1, 1}), line_to({3, 1})}},
        {"what stands before a mistake is drawn", "M0 0L1 1Lx", {move_to({0, 0}), line_to({1, 1})}},
        {"nothing without a start", "L1 1", {}},
    };
    for (const auto& c : cases) EXPECT_EQ(svg_path(c.data), c.expected) << c.name;
}

TEST(SvgPath, ArcsKeepTheirEndsAndSides) {
    const struct {
        const char *name, *data;
        Rect bounds;
    } cases[] = {
        {"half a circle above, flags packed", "M0 0a4 4 0 018 0", {0, -4, 8, 0}},
        {"half a circle below", "M0 0A4 4 0 0 0 8 0", {0, 0, 8, 4}},
        {"radii too small grow", "M0 0A1 1 0 0 1 8 0", {0, -4, 8, 0}},
        {"the long way round", "M4 0A4 4 0 1 1 0 4", {0, 0, 8, 8}},
    };
    for (const auto& c : cases) {
        const Rect found = bounds(svg_path(c.data));
        EXPECT_NEAR(found.x0, c.bounds.x0, 0.02) << c.name;
        EXPECT_NEAR(found.y0, c.bounds.y0, 0.02) << c.name;
        EXPECT_NEAR(found.x1, c.bounds.x1, 0.02) << c.name;
        EXPECT_NEAR(found.y1, c.bounds.y1, 0.02) << c.name;
    }
}
