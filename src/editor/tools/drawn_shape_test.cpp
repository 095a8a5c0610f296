#include "editor/tools/drawn_shape.h"

#include <gtest/gtest.h>

#include "editor/tool.h"
#include "geometry/path_bounds.h"

namespace {

TEST(DrawnShape, FitsTheDrag) {
    const ShapeOptions usual;
    const struct {
        const char* name;
        ShapeKind kind;
        ShapeDrag drag;
        ShapeOptions options;
        LiveShape expected;
    } cases[] = {
        {"a drag to the left and up", ShapeKind::rect, {{30, 80}, {0, 10}}, usual, RectShape{{0, 10, 30, 80}, {}}},
        {"round corners never overlap",
         ShapeKind::round_rect,
         {{0, 0}, {30, 80}},
         {.corner_radius = 50},
         RectShape{{0, 0, 30, 80}, {{{15}, {15}, {15}, {15}}}}},
        {"a circle as large as the longer side",
         ShapeKind::ellipse,
         {{10, 10}, {0, 30}, true},
         usual,
         EllipseShape{{-10, 10, 10, 30}, {}}},
        {"around its centre",
         ShapeKind::ellipse,
         {{50, 50}, {60, 30}, true, true},
         usual,
         EllipseShape{{30, 30, 70, 70}, {}}},
        {"at least a triangle",
         ShapeKind::polygon,
         {{0, 0}, {20, 10}},
         {.polygon_sides = 1},
         PolygonShape{{10, 5}, 5, 3}},
        {"at most 100 points",
         ShapeKind::star,
         {{0, 0}, {100, 60}},
         {.star_points = 250},
         StarShape{{50, 30}, 30, 13.5, 100, 0}},
        {"a free line", ShapeKind::line, {{0, 0}, {3, -1}}, usual, LineShape{{0, 0}, {3, -1}}},
        {"arcs always rise to the right",
         ShapeKind::arc,
         {{9, 9}, {0, 0}},
         {.arc_closed = true},
         ArcShape{{0, 9}, {9, 0}, false, true}},
        {"four quarters a turn, and a turn at least",
         ShapeKind::spiral,
         {{0, 0}, {8, 8}},
         {.spiral_turns = 0, .spiral_decay = 1},
         SpiralShape{{4, 4}, 4, 0.99, 4, false}},
    };
    for (const auto& c : cases) EXPECT_EQ(drawn_shape(c.kind, c.drag, c.options), c.expected) << c.name;
}

TEST(DrawnShape, LinesTurnInSteps) {
    const struct { double degrees, expected; } cases[] = {{22.5, 45}, {-100, -90}, {10, 0}, {170, 180}};
    for (const auto& [degrees, expected] : cases) {
        const Point to = rotation(degrees * M_PI / 180) * Point{10, 0},
                    turned = rotation(expected * M_PI / 180) * Point{10, 0};
        EXPECT_NEAR(distance(in_steps({}, to, 45), turned), 0, 1e-9) << degrees;
    }
}

TEST(DrawnShape, GridsHaveALineForEach) {
    const auto count = [](ShapeKind kind, ShapeOptions options) {
        return drawn_grid(kind, {{}, {30, 10}}, options).size();
    };
    EXPECT_EQ(count(ShapeKind::grid, {.grid_rows = 1, .grid_columns = 1}), 1u);
    EXPECT_EQ(count(ShapeKind::grid, {.grid_rows = 2, .grid_columns = 3}), 4u);
    EXPECT_EQ(count(ShapeKind::grid, {.grid_rows = 0, .grid_columns = 500}), 200u);
    EXPECT_EQ(count(ShapeKind::polar_grid, {.polar_rings = 0, .polar_spokes = 0}), 1u);
    EXPECT_EQ(count(ShapeKind::polar_grid, {.polar_rings = 2, .polar_spokes = 720}), 362u);

    // In a flat grid too, spokes end on the outer ring.
    const std::vector<Path> flat =
        drawn_grid(ShapeKind::polar_grid, {{}, {30, 10}}, {.polar_rings = 1, .polar_spokes = 8});
    for (std::size_t i = 1; i != flat.size(); ++i) {
        const Point end = end_of(flat[i].back()) - Point{15, 5};
        EXPECT_NEAR(end.x * end.x / 225 + end.y * end.y / 25, 1, 1e-9);
    }
}

}  // namespace
