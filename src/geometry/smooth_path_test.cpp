#include "geometry/smooth_path.h"

#include <gtest/gtest.h>

#include "geometry/path_testing.h"

TEST(SmoothPath, FlowsThroughPoints) {
    const struct {
        const char* name;
        std::vector<PointOnCurve> points;
        bool closed;
        const char* expected;
    } cases[] = {
        {"nothing", {}, false, ""},
        {"one point", {{{1, 2}}}, false, "M1,2"},
        {"smooth", {{{0, 0}}, {{6, 6}}, {{12, 0}}}, false, "M0,0 C1,1 4,6 6,6 C8,6 11,1 12,0"},
        {"a corner in the middle", {{{0, 0}}, {{6, 6}, true}, {{12, 0}}}, false, "M0,0 C1,1 4,4 6,6 C8,4 11,1 12,0"},
        {"a line between corners", {{{0, 0}, true}, {{6, 6}, true}, {{12, 0}}}, false, "M0,0 L6,6 C8,4 11,1 12,0"},
        {"closed", {{{0, 0}}, {{6, 0}}, {{6, 6}}}, true, "M0,0 C0,-1 5,-1 6,0 C7,1 7,6 6,6 C5,6 0,1 0,0 Z"},
    };
    for (const auto& c : cases) EXPECT_EQ(text_of(smooth_path(c.points, c.closed)), c.expected) << c.name;
}
