/*
 * Overlays random polygons and compares the regions with a slower answer, found without the
 * overlay: windings counted straight from the input polygons at random places. A drawing is made
 * from a seed, and its generator then also picks the operation and the places. So a seed repeats
 * its whole case only while the order of the draws stays the same.
 */
#include "geometry/overlay.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>

namespace {

using Polygon = std::vector<GridPoint>;
struct Shape {
    std::vector<Polygon> polygons;
    FillRule rule = FillRule::non_zero;
};
struct Place {
    double x, y;
};

// Follows a ray from the place to the right and adds 1 for an edge that crosses it upwards, -1 for
// one downwards. Inside a counter-clockwise ring that gives 1.
int winding(const std::vector<Polygon>& polygons, Place p) {
    int sum = 0;
    for (const Polygon& polygon : polygons)
        for (std::size_t i = 0; i != polygon.size(); ++i) {
            const GridPoint a = polygon[i], b = polygon[(i + 1) % polygon.size()];
            // A corner level with the place counts as below it, so two edges that pass through
            // there count once. Level edges drop out too, which keeps the division below from
            // dividing by zero.
            if ((a.y <= p.y) == (b.y <= p.y)) continue;
            const double way = (p.y - a.y) / (static_cast<double>(b.y) - a.y);
            if (a.x + way * (static_cast<double>(b.x) - a.x) > p.x) sum += b.y > a.y ? 1 : -1;
        }
    return sum;
}

double distance_to(const std::vector<Polygon>& polygons, Place p) {
    double nearest = HUGE_VAL;
    for (const Polygon& polygon : polygons)
        for (std::size_t i = 0; i != polygon.size(); ++i) {
            const GridPoint a = polygon[i], b = polygon[(i + 1) % polygon.size()];
            const double dx = static_cast<double>(b.x) - a.x, dy = static_cast<double>(b.y) - a.y;
            const double size = dx * dx + dy * dy;
            // Where along the edge the nearest point lies, held between its ends. An edge between
            // two equal points has no direction, and its start is taken.
            const double t = size > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / size, 0.0, 1.0) : 0;
            nearest = std::min(nearest, std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy));
        }
    return nearest;
}

bool covers(const Shape& shape, Place p) {
    const int sum = winding(shape.polygons, p);
    // Compared with 0 and not with 1, because an odd negative sum leaves -1.
    return shape.rule == FillRule::non_zero ? sum != 0 : sum % 2 != 0;
}

// The kinds of input that break such algorithms: crossings everywhere, edges and corners in common, and a grid so small
// that nearly every crossing is rounded.
enum class Kind { crossing, coarse, upright, tiny };

class Drawing {
public:
    Drawing(Kind kind, unsigned seed) : kind_(kind), random_(seed) {
        for (int i = any(1, 5); i != 0; --i) {
            Shape& shape = shapes.emplace_back();
            shape.rule = any(0, 1) ? FillRule::non_zero : FillRule::even_odd;
            for (int k = any(1, 3); k != 0; --k) shape.polygons.push_back(polygon());
        }
    }

    // How far points can lie from the outlines' middle, and what the rounding may change.
    int reach() const { return kind_ == Kind::crossing ? largest_grid_coordinate : 13 * step(); }
    // Places nearer to an outline than this are not checked, as snapping may have moved the border
    // across them.
    double blur() const { return kind_ == Kind::tiny ? 1.5 : 64; }
    Place place() {
        std::uniform_real_distribution<double> anywhere(-reach(), reach());
        const double x = anywhere(random_);
        return {x, anywhere(random_)};
    }
    int any(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }

    std::vector<Shape> shapes;

private:
    // Small numbers times this step give corners that coincide exactly yet lie far apart. The
    // largest, 16 in an upright drawing, becomes 2^29 and still fits an int.
    int step() const { return kind_ == Kind::tiny ? 1 : 1 << 25; }

    Polygon polygon() {
        Polygon result;
        if (kind_ == Kind::upright) {
            const int x = any(-10, 4), y = any(-10, 4), w = any(1, 6), h = any(1, 6);
            result = {{x, y}, {x + w, y}, {x + w, y + h}, {x, y + h}};
            // One in three becomes a square standing on its corner, whose slanted edges cut the
            // level and upright ones.
            if (any(0, 2) == 0) result = {{x + h, y}, {x + 2 * h, y + h}, {x + h, y + 2 * h}, {x, y + h}};
            // Half of them run clockwise, so that windings also cancel each other out.
            if (any(0, 1)) std::reverse(result.begin(), result.end());
        } else {
            const int limit = kind_ == Kind::crossing ? largest_grid_coordinate : kind_ == Kind::coarse ? 5 : 12;
            for (int i = any(3, kind_ == Kind::crossing ? 40 : 12); i != 0; --i)
                result.push_back({any(-limit, limit), any(-limit, limit)});
        }
        if (kind_ != Kind::crossing)
            for (GridPoint& p : result) p = {p.x * step(), p.y * step()};
        return result;
    }

    Kind kind_;
    std::mt19937 random_;
};

// Checks one random drawing with a random operation, at many places: each lies in one region, that of its label.
std::string fault(Kind kind, unsigned seed) {
    Drawing drawing(kind, seed);
    const auto& shapes = drawing.shapes;
    const int operation = drawing.any(0, 4);
    std::map<Cover, int> labels;
    // Must give the same number for a cover whenever it is asked, since the check below asks
    // again. It is called only for places that some shape covers, so the top shape exists, and
    // adding 1 keeps shape 0 apart from the label 0 that leaves places out. The last operation
    // numbers covers as they first turn up, so different covers never merge.
    const auto label = [&](const Cover& cover) {
        switch (operation) {
            case 0: return 1;
            case 1: return cover.count() % 2;
            case 2: return cover.count() == static_cast<int>(shapes.size()) ? 1 : 0;
            case 3: return cover.top() + 1;
            default: return labels.try_emplace(cover, static_cast<int>(labels.size()) + 1).first->second;
        }
    };

    std::vector<GridPoint> points;
    std::vector<GridOutline> outlines;
    std::vector<FillRule> rules;
    std::vector<Polygon> all;
    for (const Shape& shape : shapes) {
        for (const Polygon& polygon : shape.polygons) {
            points.insert(points.end(), polygon.begin(), polygon.end());
            // The end is taken after the points went in, the shape's number before its rule does.
            // Two triangles of the first shape get ends 3 and 6, both with shape 0.
            outlines.push_back({static_cast<int>(points.size()), static_cast<int>(rules.size())});
            all.push_back(polygon);
        }
        rules.push_back(shape.rule);
    }
    struct Result {
        int label;
        std::vector<Polygon> rings;
    };
    std::vector<Result> results;
    std::int64_t work = 1 << 30;
    const auto regions = overlay(points, outlines, rules, label, work);
    if (!regions) return "it took too long";
    for (const GridRegion& region : *regions) {
        Result& result = results.emplace_back(region.label);
        for (const GridRing& ring : region.rings) {
            Polygon& polygon = result.rings.emplace_back();
            std::uint64_t area = 0;
            for (std::size_t i = 0; i != ring.size(); ++i) {
                polygon.push_back(ring[i].at);
                area += static_cast<std::uint64_t>(side({}, ring[i].at, ring[(i + 1) % ring.size()].at));
            }
            const bool is_outer = result.rings.size() == 1;
            // The first ring must have positive area and the others negative, or the windings
            // summed below would not cancel in holes.
            if (area == 0 || (static_cast<std::int64_t>(area) > 0) != is_outer) return "a ring turns the wrong way";
        }
    }
    for (int i = 0; i != 60; ++i) {
        const Place place = drawing.place();
        if (distance_to(all, place) < drawing.blur()) continue;
        Cover cover(shapes.size());
        for (std::size_t k = 0; k != shapes.size(); ++k)
            if (covers(shapes[k], place)) cover.flip(k);
        const int expected = cover.count() != 0 ? label(cover) : 0;
        int found = 0;
        for (const Result& result : results) {
            // Summed over all rings of the region: 1 inside it, 1 - 1 = 0 in a hole. Other sums
            // mean that its rings overlap or turn wrongly.
            const int sum = winding(result.rings, place);
            if (sum != 0 && (sum != 1 || result.label != expected)) return "a place lies in the wrong region";
            found += sum;
        }
        // Regions that hold the place add 1 each, so 2 means an overlap and 0 a gap, unless the
        // place is labelled 0.
        if (found != (expected != 0 ? 1 : 0)) return "a place lies in no region, or in two";
    }
    return "";
}

// VORM_OVERLAY_CASES=100000 tries more than the usual number.
TEST(Overlay, GivesEveryPlaceToItsRegion) {
    const char* wanted = std::getenv("VORM_OVERLAY_CASES");
    const unsigned count = wanted ? static_cast<unsigned>(std::atoi(wanted)) : 600;
    for (unsigned seed = 0; seed < count; ++seed) {
        // Kinds take turns, so the usual 600 seeds try each of them 150 times.
        const Kind kind = static_cast<Kind>(seed % 4);
        ASSERT_EQ(fault(kind, seed), "") << "seed " << seed;
    }
}

}  // namespace
