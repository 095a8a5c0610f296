/*
 * Sends a fixed drawing through several maps and checks that the result lies where the map puts
 * each point, with few elements. Points sampled on the original are mapped one by one and measured
 * against the bent curves. Other tests use a map that jumps and divides by zero, corners that no
 * perspective can have, and a shape that reaches beyond the horizon.
 */
#include "geometry/bend.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/curve.h"
#include "geometry/path_bounds.h"

namespace {

const Path art = [] {
    Path path{move_to({10, 10}), line_to({390, 10}), line_to({390, 190}), line_to({10, 190}), close_path()};
    const double r = 40, k = r * 0.5519;
    const Point c{200, 100};
    for (const PathElement& element :
         {move_to({c.x + r, c.y}), cubic_to({c.x + r, c.y + k}, {c.x + k, c.y + r}, {c.x, c.y + r}),
          quad_to({c.x - r, c.y + r}, {c.x - r, c.y}), close_path()})
        path.push_back(element);
    return path;
}();

// Where the curves should be, against where they are.
double largest_error(const Path& path, const PlaneMap& map) {
    std::vector<Segment> made;
    for_each_segment(path, [&](const Segment& segment) { made.push_back(segment); });
    double worst = 0;
    // Measures one way only: 41 points of each original segment look for the nearest made curve.
    // Stray extra curves go unnoticed here, so the caller also limits the number of elements.
    for_each_segment(art, [&](const Segment& segment) {
        for (int i = 0; i <= 40; ++i) {
            const Point wanted = map(point_at(segment, i / 40.0));
            double best = 1e9;
            for (const Segment& each : made) best = std::min(best, nearest_point(each, wanted, 1e-6).distance_squared);
            worst = std::max(worst, std::sqrt(best));
        }
    });
    return worst;
}

TEST(Bend, CurvesFollowTheMap) {
    using std::numbers::pi;
    const struct {
        const char* name;
        PlaneMap map;
        std::size_t most_elements;
    } cases[] = {
        {"moved",
         [](Point p) {
             return p + Point{5, 5};
         },
         10},
        {"bowed",
         [](Point p) {
             return Point{p.x, p.y - 40 * std::sin(pi * p.x / 400)};
         },
         24},
        {"waved",
         [](Point p) {
             return Point{p.x, p.y + 50 * std::sin(2 * pi * p.x / 400)};
         },
         40},
        {"in perspective", *Perspective::between({0, 0, 400, 200}, {{{0, 0}, {400, 40}, {400, 160}, {0, 200}}}), 11},
    };
    for (const auto& c : cases) {
        const Path path = bent(art, c.map, 0.02);
        EXPECT_LT(largest_error(path, c.map), 0.03) << c.name;
        EXPECT_LE(path.size(), c.most_elements) << c.name;
    }
}

TEST(Bend, BadMapsEnd) {
    const Path path = bent(
        art,
        [](Point p) {
            // Neighbouring points land far apart, and y 100, where the inner shape starts, divides
            // by zero. Halving can't reach 1e-9 here, so something else has to end it.
            return Point{std::tan(p.x * 1e6), 1 / (p.y - 100)};
        },
        1e-9);
    EXPECT_LT(path.size(), 2000u);
}

TEST(Bend, PerspectiveMeetsTheCorners) {
    const std::array<Point, 4> corners{{{0, 0}, {100, 0}, {80, 50}, {20, 50}}};
    const auto map = Perspective::between({0, 0, 100, 50}, corners);
    ASSERT_TRUE(map);
    EXPECT_NEAR(distance((*map)({100, 50}), corners[2]), 0, 1e-9);
    // The middle goes where the diagonals cross, not to the average height of 25: the line from
    // 0,0 to 80,50 passes x 50 at y 31.25.
    EXPECT_NEAR(distance((*map)({50, 25}), {50, 31.25}), 0, 1e-9);
    EXPECT_FALSE(Perspective::between({0, 0, 0, 50}, corners));
    EXPECT_FALSE(Perspective::between({0, 0, 9, 9}, {{{0, 0}, {1, 0}, {2, 0}, {3, 0}}}));
    EXPECT_FALSE(Perspective::between({0, 0, 9, 9}, {{{0, 0}, {9, 9}, {9, 0}, {0, 9}}})) << "crossing sides";
    EXPECT_FALSE(Perspective::between({0, 0, 9, 9}, {{{6, 6}, {9, 0}, {9, 9}, {0, 9}}})) << "a bay";
}

// As where a mask shows a part of something large.
TEST(Bend, PerspectiveKeepsWhatReachesBehindTheHorizon) {
    const Path large{
        move_to({-500, -900}), line_to({600, -900}), line_to({600, 900}), line_to({-500, 900}), close_path()};
    // The top edge becomes 10 wide and the bottom one 100, so depth falls tenfold from y 0 to y 50
    // and is zero near y 55.6, long before the large shape ends at 900.
    const std::array<Point, 4> corners{{{45, 0}, {55, 0}, {100, 50}, {0, 50}}};
    const Path seen = bent(large, *Perspective::between({0, 0, 100, 50}, corners), 0.01);
    for (const Point corner : corners) EXPECT_TRUE(contains(seen, FillRule::non_zero, corner));
}

}  // namespace
