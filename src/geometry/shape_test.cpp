#include "geometry/shape.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/combine.h"
#include "geometry/path_testing.h"

namespace {

constexpr double pi = std::numbers::pi;
constexpr Rect wide{0, 0, 100, 50};

TEST(Shapes, HaveFixedOutlines) {
    const auto all = [](double radius, CornerKind kind) {
        return Corners{{{radius, kind}, {radius, kind}, {radius, kind}, {radius, kind}}};
    };
    const Corner inverted{10, CornerKind::inverted_round}, chamfer{10, CornerKind::chamfer};
    const struct {
        const char* name;
        LiveShape shape;
        const char* expected;
    } cases[] = {
        {"sharp corners", RectShape{wide, all(-1, {})}, "M0,0 L100,0 L100,50 L0,50 Z"},
        {"round corners", RectShape{{100, 50, 0, 0}, all(10, CornerKind::round)},
         "M0,10 C0,4.4772 4.4772,0 10,0 L90,0 C95.5228,0 100,4.4772 100,10 L100,40 C100,45.5228 95.5228,50 90,50 "
         "L10,50 C4.4772,50 0,45.5228 0,40 Z"},
        {"corners cut in two ways", RectShape{wide, {inverted, chamfer, inverted, chamfer}},
         "M0,10 C5.5228,10 10,5.5228 10,0 L90,0 L100,10 L100,40 C94.4772,40 90,44.4772 90,50 L10,50 L0,40 Z"},
        {"each radius is limited by itself",
         RectShape{wide, {{{40, CornerKind::chamfer}, {5, CornerKind::chamfer}, {-3, {}}, {0, {}}}}},
         "M0,25 L25,0 L95,0 L100,5 L100,50 L0,50 Z"},
        {"no width leaves no room for corners", RectShape{{5, 0, 5, 9}, all(2, {})}, "M5,0 L5,0 L5,9 L5,9 Z"},
        {"a slice", EllipseShape{wide, {{0, pi / 2}}},
         "M50,25 L100,25 C100,31.6304 94.7322,37.9893 85.3553,42.6777 C75.9785,47.3661 63.2608,50 50,50 Z"},
        {"a polygon has three sides or more", PolygonShape{{0, 0}, 10, 1, 0, 0}, "M0,-10 L8.6603,5 L-8.6603,5 Z"},
        {"a star", StarShape{{0, 0}, 10, 5, 1, 0}, "M0,-10 L4.3301,-2.5 L8.6603,5 L0,5 L-8.6603,5 L-4.3301,-2.5 Z"},
        {"a line", LineShape{{1, 2}, {3, 4}}, "M1,2 L3,4"},
        {"an arc", ArcShape{{0, 0}, {100, 50}, false, true}, "M0,0 C0,27.6142 44.7715,50 100,50 L100,0 Z"},
        {"a concave arc", ArcShape{{0, 0}, {100, 50}, true, true}, "M0,0 C55.2285,0 100,22.3858 100,50 L0,50 Z"},
        {"a spiral", SpiralShape{{0, 0}, 100, 0.5, 4, true},
         "M100,0 C100,41.4214 27.6142,50 0,50 C-20.7107,50 -25,13.8071 -25,0 C-25,-10.3553 -6.9036,-12.5 0,-12.5 "
         "C5.1777,-12.5 6.25,-3.4518 6.25,0"},
        {"an empty spiral", SpiralShape{{1, 1}, 0, std::nan(""), 0, false}, "M1,1 C1,1 1,1 1,1"},
    };
    for (const auto& c : cases) EXPECT_EQ(text_of(shape_path(c.shape)), c.expected) << c.name;

    const std::string rounded = text_of(shape_path(PolygonShape{{0, 0}, 10, 4, 0, 2}));
    EXPECT_TRUE(rounded.starts_with("M-1.4142,-8.5858 C-0.6332,-9.3668 0.6332,-9.3668 1.4142,-8.5858")) << rounded;
}

TEST(Shapes, EllipsesTakeMoreCurvesWhenLarge) {
    const struct {
        const char* name;
        EllipseShape shape;
        std::size_t elements;
        Point start;
    } cases[] = {
        {"wide", {wide, {}}, 9, {100, 25}},
        {"tall", {{0, 0, 50, 100}, {}}, 9, {25, 100}},
        {"a circle that is higher by a rounding",
         {{0, 0, 170.1, 170.10000000000002}, {}},
         9,
         {170.1, 85.05000000000001}},
        {"large", {{0, 0, 100000, 50000}, {}}, 13, {100000, 25000}},
        {"endless", {{0, 0, HUGE_VAL, 1}, {}}, 5, {HUGE_VAL, 0.5}},
        {"a slice as large as the whole", {wide, {{0, 2 * pi}}}, 9, {100, 25}},
        {"a slice that is too thin", {wide, {{1, 1 + 1e-10}}}, 9, {100, 25}},
        {"a slice through the left side", {wide, {{pi / 2, 0}}}, 7, {50, 25}},
    };
    for (const auto& c : cases) {
        const Path path = shape_path(c.shape);
        EXPECT_EQ(path.size(), c.elements) << c.name;
        EXPECT_EQ(path.front().points[0], c.start) << c.name;
    }
    // There are points at the top, bottom, left and right, so a square around a circle touches it there.
    const Rect square{0, 0, 200, 200};
    const FilledPath both[] = {{shape_path(RectShape{square, {}})}, {shape_path(EllipseShape{square, {}})}};
    EXPECT_EQ(split_subpaths(boolean_paths(CombineOp::minus_front, both)).size(), 4);
}

}  // namespace
