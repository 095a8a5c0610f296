#include "geometry/anchors.h"

#include <gtest/gtest.h>

#include "geometry/path_testing.h"

namespace {

const char* const square = "M0,0 L10,0 L10,10 L0,10 Z";
const char* const circle =
    "M10,0 C10,5.522847498 5.522847498,10 0,10 C-5.522847498,10 -10,5.522847498 -10,0 "
    "C-10,-5.522847498 -5.522847498,-10 0,-10 C5.522847498,-10 10,-5.522847498 10,0 Z";

TEST(Anchors, KeepTheOutline) {
    const struct {
        const char* name;
        const char* path;
        const char* expected;
    } cases[] = {
        {"a repeated start is merged", "M0,0 L10,0 L10,10 L0,0 Z", "M0,0 L10,0 L10,10 Z"},
        {"quadratics become cubics", "M0,0 Q3,3 6,0", "M0,0 C2,2 4,2 6,0"},
        {"a curve closes the path", "M0,0 L5,6 C5,9 0,9 0,0 Z", "M0,0 L5,6 C5,9 0,9 0,0 Z"},
        {"a point can be closed", "M1,1 Z", "M1,1 Z"},
        {"a loop has one anchor", "M0,0 C9,9 -9,9 0,0 Z", "M0,0 C9,9 -9,9 0,0 Z"},
        {"a close alone is nothing", "Z", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(text_of(path_from_anchors(anchors_from_path(path_of(c.path)))), c.expected) << c.name;
}

TEST(Anchors, SplitSegments) {
    const struct {
        const char* name;
        const char* path;
        std::size_t segment;
        double t;
        std::optional<std::size_t> index;
        const char* expected;
    } cases[] = {
        {"a line", "M0,0 L10,0 L10,10", 0, 0.25, 1, "M0,0 L2.5,0 L10,0 L10,10"},
        {"beyond the end", "M0,0 L10,0 L10,10", 1, 2, 2, "M0,0 L10,0 L10,10 L10,10"},
        {"a curve", "M0,0 C0,10 10,10 10,0", 0, 0.5, 1, "M0,0 C0,5 2.5,7.5 5,7.5 C7.5,7.5 10,5 10,0"},
        {"no such segment", "M0,0 L10,0 L10,10", 2, 0.5, {}, "M0,0 L10,0 L10,10"},
        {"the closing line", "M0,0 L10,0 L10,10 Z", 2, 0.5, 3, "M0,0 L10,0 L10,10 L5,5 Z"},
        {"a loop", "M0,0 C8,8 -8,8 0,0 Z", 0, 0.5, 1, "M0,0 C4,4 2,6 0,6 C-2,6 -4,4 0,0 Z"},
    };
    for (const auto& c : cases) {
        std::vector<AnchorPath> path = anchors_from_path(path_of(c.path));
        EXPECT_EQ(split_segment(path.front(), c.segment, c.t), c.index) << c.name;
        EXPECT_EQ(text_of(path_from_anchors(path)), c.expected) << c.name;
    }
    std::vector<AnchorPath> path = anchors_from_path(path_of(square));
    add_midpoint_anchors(path.front());
    EXPECT_EQ(text_of(path_from_anchors(path)), "M0,0 L5,0 L10,0 L10,5 L10,10 L5,10 L0,10 L0,5 Z");
}

TEST(Anchors, CanBeRemoved) {
    const struct {
        const char* name;
        const char* path;
        std::vector<AnchorRef> anchors;
        const char* expected;
    } cases[] = {
        {"between lines", "M0,0 L5,1 L10,0", {{0, 1}}, "M0,0 L10,0"},
        {"at the start of a curve", "M0,0 C1,1 4,1 5,1 C6,1 9,1 10,0", {{0, 0}}, "M5,1 C6,1 9,1 10,0"},
        {"two anchors stay", "M0,0 L5,1 L10,0", {{0, 0}, {0, 0}, {0, 1}, {7, 0}, {0, 9}}, "M0,0 L10,0"},
    };
    const auto without = [](const char* path, const std::vector<AnchorRef>& anchors) {
        std::vector<AnchorPath> subpaths = anchors_from_path(path_of(path));
        remove_anchors(subpaths, anchors);
        return path_from_anchors(subpaths);
    };
    for (const auto& c : cases) EXPECT_EQ(text_of(without(c.path, c.anchors)), c.expected) << c.name;

    const Path rest = without(circle, {{0, 1}});
    ASSERT_EQ(rest.size(), 5u);
    const Point* half = rest[1].points;
    EXPECT_NEAR(half[0].x, 10, 1e-9);
    EXPECT_NEAR(half[0].y, 13.09, 0.1);
    EXPECT_NEAR(half[1].x, -10, 1e-9);
    EXPECT_NEAR(half[0].y, half[1].y, 1e-6);
}

TEST(Anchors, FindTheNearestSegment) {
    const std::string two = std::string(square) + " M20,0 L30,0 L30,10 L20,10 Z";
    const struct {
        const char* name;
        Point to;
        NearestSegment expected;
    } cases[] = {
        {"beside a side", {5, -1}, {{5, 0}, 0, 0, 0.5, 1}},
        {"at a corner the first wins", {-1, -1}, {{0, 0}, 0, 0, 0, std::sqrt(2)}},
        {"the closing line of another subpath", {19, 5}, {{20, 5}, 1, 3, 0.5, 1}},
    };
    for (const auto& c : cases) {
        const auto found = nearest_segment_point(path_of(two), c.to);
        ASSERT_TRUE(found) << c.name;
        EXPECT_EQ(found->point, c.expected.point) << c.name;
        EXPECT_EQ(found->subpath, c.expected.subpath) << c.name;
        EXPECT_EQ(found->segment, c.expected.segment) << c.name;
        EXPECT_EQ(found->t, c.expected.t) << c.name;
        EXPECT_DOUBLE_EQ(found->distance, c.expected.distance) << c.name;
    }
    EXPECT_FALSE(nearest_segment_point(path_of("M0,0"), {}));
}

}  // namespace
