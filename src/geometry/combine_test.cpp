/*
 * Checks the combining of shapes in three ways: exact path texts for small drawings, counts of
 * elements or subpaths where coordinates may shift by rounding, and sampled points for random
 * shapes. Paths are written as text, made into shapes, combined, and turned back into text for
 * comparison, so the starting point and direction of an outline matter as well as its area. Much
 * of the rest concerns edges that nearly coincide: they must become one edge without swallowing
 * real gaps, notches or hairlines.
 */
#include "geometry/combine.h"

#include <gtest/gtest.h>

#include <random>

#include "geometry/curve.h"
#include "geometry/path_bounds.h"
#include "geometry/path_testing.h"
#include "geometry/shape.h"
#include "geometry/stroke_outline.h"

namespace {

// The two squares overlap from 5,5 to 10,10, and the far one touches neither. The circle has
// radius 10 around the origin and is made of four cubics, so results show whether curves survive.
constexpr std::string_view
    low_square = "M0,0 L10,0 L10,10 L0,10 Z",
    high_square = "M5,5 L15,5 L15,15 L5,15 Z", far_square = "M20,0 L25,0 L25,5 L20,5 Z",
    circle =
        "M10,0 C10,5.522847498 5.522847498,10 0,10 C-5.522847498,10 -10,5.522847498 -10,0 "
        "C-10,-5.522847498 -5.522847498,-10 0,-10 C5.522847498,-10 10,-5.522847498 10,0 Z";

// The shapes are in the order of the texts, bottom first, and are filled with the non-zero rule.
std::vector<FilledPath> filled(std::initializer_list<std::string_view> texts) {
    std::vector<FilledPath> shapes;
    for (const std::string_view text : texts) shapes.push_back({path_of(text)});
    return shapes;
}

// "owner: path" for each piece, a line each.
std::string text_of(const std::vector<Piece>& pieces) {
    std::string text;
    for (const Piece& piece : pieces) text += fmt::format("{}: {}\n", piece.source, text_of(piece.path));
    return text;
}

// The cases go from plain overlaps to gaps, degenerate input and curves. Holes must run against
// the outer outline: with the non-zero rule, a hole in the same direction would be filled.
TEST(Combine, MakesOneOutline) {
    using enum CombineOp;
    // The width of a gap that closes depends on the drawing: 0.02 closes in a sign 60 wide, while
    // 0.01 stays open in an icon 24 wide. Parts as thin as 0.002 must stay nevertheless, since the
    // two edges of one bar are not a gap.
    const struct {
        const char* name;
        CombineOp op;
        std::vector<FilledPath> shapes;
        // Texts round to four decimals, as 5.522847498 comes back as 5.5228, so smaller shifts
        // don't show. The outline returns to its first point with a line before it closes.
        std::string_view expected;
    } cases[] = {
        {"two squares united", unite, filled({low_square, high_square}),
         "M0,0 L10,0 L10,5 L15,5 L15,15 L5,15 L5,10 L0,10 L0,0 Z"},
        {"the lower square without the upper", minus_front, filled({low_square, high_square}),
         "M0,0 L10,0 L10,5 L5,5 L5,10 L0,10 L0,0 Z"},
        {"the upper square without the lower", minus_back, filled({low_square, high_square}),
         "M10,10 L10,5 L15,5 L15,15 L5,15 L5,10 L10,10 Z"},
        {"what both cover", intersect, filled({low_square, high_square}), "M10,5 L10,10 L5,10 L5,5 L10,5 Z"},
        {"what only one covers", exclude, filled({low_square, high_square}),
         "M0,0 L10,0 L10,5 L5,5 L5,10 L0,10 L0,0 Z M10,10 L10,5 L15,5 L15,15 L5,15 L5,10 L10,10 Z"},
        {"holes run the other way", minus_front, filled({low_square, "M3,3 L6,3 L6,6 L3,6 Z"}),
         "M0,0 L10,0 L10,10 L0,10 L0,0 Z M6,6 L6,3 L3,3 L3,6 L6,6 Z"},
        {"no holes as small as rounding leaves them", minus_front,
         filled({low_square, "M3,3 L3.0000001,3 L3,3.0000001 Z"}), "M0,0 L10,0 L10,10 L0,10 L0,0 Z"},
        {"no hole where corners nearly meet", unite,
         filled({"M0,0 L9,0 L9,9 L0,9 Z", "M9.0004,0 L18,0 L18,9 L9.0004,9 Z", "M0,9.0004 L9,9.0004 L9,18 L0,18 Z",
                 "M9.0004,9.0004 L18,9.0004 L18,18 L9.0004,18 Z"}),
         "M0,0 L9,0 L18,0 L18,9 L18,18 L9.0004,18 L0,18 L0,9.0004 L0,0 Z"},
        {"no gap that numbers in hundredths of a millimetre leave in a small sign", unite,
         filled({"M0,0 L60,0 L60,9 L0,9 Z", "M10,9.02 L40,9.02 L40,18 L10,18 Z"}),
         "M0,0 L60,0 L60,9 L40,9.02 L40,18 L10,18 L10,9.02 L0,9 L0,0 Z"},
        {"no gap that coordinates in hundredths leave in an icon", unite,
         filled({"M5.33,6 L12,6 L12,18 L5.33,18 Z", "M12.008,6 L18.68,6 L18.68,18 L12.008,18 Z"}),
         "M5.33,6 L12,6 L18.68,6 L18.68,18 L12.008,18 L5.33,18 L5.33,6 Z"},
        {"icons stay exact", unite, filled({"M0,0 L24,0 L24,9 L0,9 Z", "M5,9.01 L15,9.01 L15,18 L5,18 Z"}),
         "M0,0 L24,0 L24,9 L0,9 L0,0 Z M5,9.01 L15,9.01 L15,18 L5,18 L5,9.01 Z"},
        {"hairlines stay", unite, filled({"M0,0 L50,0 L50,0.002 L0,0.002 Z", "M50,0 L100,0 L100,0.002 L50,0.002 Z"}),
         "M0,0 L50,0 L100,0 L100,0.002 L50,0.002 L0,0.002 L0,0 Z"},
        {"a thin bar stays as wide where it ends at another shape", unite,
         filled({"M0,0 L40,0 L40,20 L60,20 L60,20.02 L40,20.02 L40,40 L0,40 Z", "M60,0 L100,0 L100,40 L60,40 Z"}),
         "M0,0 L40,0 L40,20 L60,20 L60,0 L100,0 L100,40 L60,40 L60,20.02 L40,20.02 L40,40 L0,40 L0,0 Z"},
        {"a single shape loses nothing", minus_back, filled({low_square}), "M0,0 L10,0 L10,10 L0,10 L0,0 Z"},
        {"open outlines are closed", unite, filled({"M0,0 L10,0 L0,10"}), "M0,0 L10,0 L0,10 L0,0 Z"},
        {"unusable coordinates make a shape empty", unite, filled({"M0,0 L1e10,0 L0,5 Z", far_square}),
         "M20,0 L25,0 L25,5 L20,5 L20,0 Z"},
        {"nothing without anything", minus_front, filled({"M0,0 L1e10,0 L0,5 Z", far_square}), ""},
        {"an empty shape shares nothing", intersect, filled({low_square, ""}), ""},
        {"no shapes", unite, {}, ""},
        {"a line has no area", unite, filled({"M0,0 L10,0", "M3,3", "M1,1 L1,1 Z"}), ""},
        {"half a circle keeps its curves", minus_front, filled({circle, "M0,-20 L20,-20 L20,20 L0,20 Z"}),
         "M0,10 C-5.5228,10 -10,5.5228 -10,0 C-10,-5.5228 -5.5228,-10 0,-10 L0,10 Z"},
        {"a circle on a square", unite, filled({circle, "M-10,0 L10,0 L10,20 L-10,20 Z"}),
         "M-10,0 C-10,-5.5228 -5.5228,-10 0,-10 C5.5228,-10 10,-5.5228 10,0 L10,20 L-10,20 L-10,0 Z"},
    };
    for (const auto& c : cases) EXPECT_EQ(text_of(boolean_paths(c.op, c.shapes)), c.expected) << c.name;
}

// With 1201 shapes each operation has to work in groups of at most 500, so this checks that
// grouping doesn't change the areas.
TEST(Combine, TakesAnyNumberOfShapes) {
    using enum CombineOp;
    const FilledPath sheet{rect_path({0, 0, 2000, 10})};
    std::vector<FilledPath> row;
    // Each strip is 2 wide and starts 1 after the last, so together they cover x from 0 to 1201,
    // doubly except for the first and last unit. Adding 0.0 makes the coordinate a double, as
    // braces don't allow narrowing from int.
    for (int i = 0; i != 1200; ++i) row.push_back({rect_path({i + 0.0, 0, i + 2.0, 10})});
    const struct {
        CombineOp op;
        bool is_on_top;
        // Taking the row from the sheet leaves 799 by 10, or 7990. With exclude, the sheet and two
        // strips make three, which is odd and stays; only the two end units have an even count, so
        // 20000 loses 20. No place lies in all strips, so intersect gives 0.
        long area;
    } cases[] = {
        {unite, false, 20000},
        {minus_front, false, 7990},
        {minus_back, true, 7990},
        {intersect, false, 0},
        {exclude, false, 19980}};
    for (const auto& c : cases) {
        std::vector<FilledPath> shapes = row;
        // The sheet must be at the end that the operation keeps: at the bottom for minus_front, on
        // top for minus_back.
        shapes.insert(c.is_on_top ? shapes.end() : shapes.begin(), sheet);
        // Areas are signed, so an outline that runs the wrong way fails here too.
        EXPECT_EQ(std::lround(signed_area(boolean_paths(c.op, shapes))), c.area) << int(c.op);
    }
}

// The same three squares go through each operation that gives pieces. The order of the pieces is
// part of what is expected, as is the source in front of each.
TEST(Combine, GivesPieces) {
    const auto squares = filled({low_square, high_square, far_square});
    const std::string_view low_rest = "M0,0 L10,0 L10,5 L5,5 L5,10 L0,10 L0,0 Z";
    const std::string overlap = "M10,5 L10,10 L5,10 L5,5 L10,5 Z", high_whole = "M5,5 L15,5 L15,15 L5,15 L5,5 Z",
                      far_whole = "M20,0 L25,0 L25,5 L20,5 L20,0 Z";
    // With keys 7, 9, 7 the low and the far square go together under source 2, though they don't
    // touch and stay two pieces. same_keys is one shorter than the list of shapes, so the far
    // square has no key and is missing from the result.
    const std::uint64_t keys[] = {7, 9, 7}, same_keys[] = {7, 7};
    const struct {
        const char* name;
        std::vector<Piece> pieces;
        std::string expected;
    } cases[] = {
        {"divide", divide_paths(squares),
         fmt::format(
             "1: {}\n0: {}\n1: M10,10 L10,5 L15,5 L15,15 L5,15 L5,10 L10,10 Z\n2: {}\n", overlap, low_rest, far_whole)},
        {"divide what is seen through a shape", divide_paths(squares, {}, [](std::size_t i) { return i; }),
         fmt::format("1: {0}\n0: {0}\n0: {1}\n1: M10,10 L10,5 L15,5 L15,15 L5,15 L5,10 L10,10 Z\n2: {2}\n", overlap,
                     low_rest, far_whole)},
        {"trim", trim_paths(squares), fmt::format("0: {}\n1: {}\n2: {}\n", low_rest, high_whole, far_whole)},
        {"merge", merge_paths(squares, keys), fmt::format("2: {}\n2: {}\n1: {}\n", low_rest, far_whole, high_whole)},
        {"merge leaves out what has no key", merge_paths(squares, same_keys),
         "1: M0,0 L10,0 L10,5 L15,5 L15,15 L5,15 L5,10 L0,10 L0,0 Z\n"},
        {"crop by a shape that lies elsewhere", crop_paths(squares), ""},
        {"crop", crop_paths(filled({low_square, far_square, high_square})), fmt::format("0: {}\n", overlap)},
        {"crop needs two", crop_paths(filled({low_square})), ""},
        {"outline gives a shared edge once", outline_paths(squares),
         "0: M10,5 L10,10\n0: M10,10 L5,10\n1: M5,10 L5,5\n1: M5,5 L10,5\n"
         "0: M0,0 L10,0\n0: M10,0 L10,5\n0: M5,10 L0,10\n0: M0,10 L0,0\n"
         "1: M10,5 L15,5\n1: M15,5 L15,15\n1: M15,15 L5,15\n1: M5,15 L5,10\n"
         "2: M20,0 L25,0\n2: M25,0 L25,5\n2: M25,5 L20,5\n2: M20,5 L20,0\n"},
        {"divide leaves a corner where it is, also where a round end leaves an edge",
         {divide_paths(filled({"M-20,-10 L0,-10 L0,10 L-20,10 Z", circle, "M-0.2,-10 L3,-10 L3,-14 L-0.2,-14 Z"}))
              .back()},
         "2: M0,-10 L-0.2,-10 L-0.2,-14 L3,-14 L3,-10 L0,-10 Z\n"},
        {"nothing to divide", divide_paths({}), ""},
    };
    // Outlines give 16 edges: four around the overlap, four for the rest of each overlapping
    // square, and four for the far one. An edge of the overlap is also a border of its neighbour
    // but appears once, and its source is the square whose outline it lies on, not the topmost
    // one.
    for (const auto& c : cases) EXPECT_EQ(text_of(c.pieces), c.expected) << c.name;
}

// A line parts a shape only where it separates one area from another; merely entering it is not
// enough.
TEST(Combine, CutsAlongALine) {
    // The inner square runs the other way, so it is a hole. A line through both sides makes two
    // parts, but one that ends in the hole leaves the ring connected around the other side.
    const std::string_view ring = "M0,0 L30,0 L30,30 L0,30 Z M10,10 L10,20 L20,20 L20,10 Z";
    const struct {
        const char* name;
        std::string_view shape, line;
        std::size_t parts;
    } cases[] = {
        {"straight across", low_square, "M-5,5 L15,6", 2},
        {"a line that ends inside parts nothing", low_square, "M-5,5 L5,5", 1},
        {"a line elsewhere", low_square, "M20,20 L30,30", 1},
        {"across a ring", ring, "M15,-5 L15,35", 2},
        {"through one side of a ring", ring, "M15,-5 L15,15", 1},
        {"to and fro", low_square, "M-5,2 L15,2 L15,8 L-5,8", 3},
        {"a loop inside", low_square, "M2,2 L8,2 L8,8 L2,2", 2},
        {"along an edge", low_square, "M-5,0 L15,0", 1},
        {"no line", low_square, "", 1},
    };
    for (const auto& c : cases) EXPECT_EQ(cut_path({path_of(c.shape)}, path_of(c.line)).size(), c.parts) << c.name;
    // The first part is the right half: its two curves stay as they were, and the cut becomes the
    // straight line from 0,10 to 0,-10.
    EXPECT_EQ(text_of(cut_path({path_of(circle)}, path_of("M0,-20 L0,20")).front()),
              "M10,0 C10,5.5228 5.5228,10 0,10 L0,-10 C5.5228,-10 10,-5.5228 10,0 Z");
}

// Compares the result with a count of the shapes at sampled places, which needs no knowledge of
// how the outlines are made.
TEST(Combine, GivesEveryPlaceToItsArea) {
    for (unsigned seed = 0; seed != 300; ++seed) {
        std::mt19937 random(seed);
        const auto any = [&](int count) { return static_cast<int>(random() % count); };
        // Coarse steps of 12.5 make corners and edges coincide often, which random decimals would
        // hardly ever do. Half of the heights are in tenths instead, so that nearly equal slopes
        // and odd crossings occur as well.
        const auto point = [&] { return Point{any(9) * 12.5, any(2) ? any(9) * 12.5 : any(1000) / 10.0}; };
        std::vector<FilledPath> shapes(1 + any(4));
        for (auto& [path, rule] : shapes) {
            rule = static_cast<FillRule>(any(2));
            for (int i = any(12); i != 0; --i) {
                const PathElement elements[] = {
                    move_to(point()), line_to(point()), quad_to(point(), point()), cubic_to(point(), point(), point())};
                // A path has to start with a move; after that, one element in twenty starts
                // another subpath.
                path.push_back(path.empty() ? elements[0] : elements[any(20) ? 1 + any(3) : 0]);
            }
        }
        const CombineOp op = static_cast<CombineOp>(any(5));
        const Path result = boolean_paths(op, shapes);
        for (int i = 0; i != 30; ++i) {
            // The offset takes the samples off the coarse grid, where many of the edges lie.
            const Point at = point() + Point{1.3, 2.1};
            int count = 0;
            double clearance = 1;
            for (const auto& [path, rule] : shapes) {
                count += contains(path, rule, at);
                // Filling closes open outlines, so the closing lines count as edges too when the
                // clearance is measured. They go into a copy, since the loop still walks the
                // subpaths of the original.
                Path closed = path;
                for (const auto subpath : split_subpaths(path)) {
                    closed.push_back(move_to(end_of(subpath.back())));
                    closed.push_back(line_to(subpath.front().points[0]));
                }
                for (const Segment& segment : segments(closed))
                    clearance = std::min(clearance, std::sqrt(nearest_point(segment, at, 1e-6).distance_squared));
            }
            // Near an edge, rounding may put a point on either side, so such samples say nothing.
            if (clearance < 0.1) continue;
            const bool in_first = contains(shapes.front().path, shapes.front().rule, at);
            const bool in_last = contains(shapes.back().path, shapes.back().rule, at);
            // In the order of CombineOp, whose value is the index below.
            const bool expected[] = {count > 0, count == 1 && in_first, count == 1 && in_last,
                                     count == static_cast<int>(shapes.size()), count % 2 == 1};
            // Stricter than asking whether the point is inside: the winding number must be exactly
            // 1 or 0, so outlines may neither run backwards nor cover a place twice.
            ASSERT_EQ(winding_number(result, at), expected[static_cast<int>(op)]) << "seed " << seed;
        }
    }
}

// Cut out, cut again and joined: outlines that run along each other must leave neither gaps nor crumbs.
TEST(Combine, JoinsWhatWasCutApart) {
    const auto both = [](CombineOp op, const Path& a, const Path& b) {
        const FilledPath shapes[] = {{a}, {b}};
        return boolean_paths(op, shapes);
    };
    const Path one = path_of(circle);
    // The same circle with an extra anchor on each of its four curves. It covers the same area, so
    // the intersection must give the plain circle back, and the difference nothing at all.
    Path with_anchors{one.front()};
    for (const Segment& segment : segments(one))
        for (const auto& [from, to] : {std::pair(0.0, 0.3), std::pair(0.3, 1.0)})
            with_anchors.push_back(element_of(piece(segment, from, to)));
    with_anchors.push_back(close_path());
    EXPECT_EQ(text_of(both(CombineOp::intersect, one, with_anchors)), text_of(one));
    EXPECT_EQ(text_of(both(CombineOp::minus_front, one, with_anchors)), "");

    // The knife crosses the arc that left and right share, near -2,3.8. That arc is therefore
    // whole in one part and cut short in the other, and must still vanish when they are joined.
    const Path other = transformed(translation({8, 3}), one), knife = transformed(translation({5, 11}), one);
    const Path left = both(CombineOp::minus_front, one, other), right = both(CombineOp::minus_front, other, knife);
    const Path joined = both(CombineOp::unite, left, right);
    EXPECT_EQ(split_subpaths(joined).size(), 1) << text_of(joined);
    EXPECT_LE(joined.size(), 16) << text_of(joined);

    std::vector<FilledPath> pieces;
    for (const Piece& piece : divide_paths(std::vector<FilledPath>{{one}, {other}, {knife}}))
        pieces.push_back({piece.path});
    // Three circles that all overlap make seven areas: three of one circle alone, three of two,
    // and one of all three.
    EXPECT_EQ(pieces.size(), 7);
    const Path whole = boolean_paths(CombineOp::unite, pieces);
    EXPECT_EQ(split_subpaths(whole).size(), 1) << text_of(whole);

    // Rounding parts the edge that two plates share, and a disc has other curves than the hole that it closes.
    const Path disc = shape_path(EllipseShape{{10, 10, 190, 190}, {}});
    const Path plate = path_of(
        "M0,0 L200,0 L200,200 L0,200 Z M190,100 C190,149.672 149.672,190 100,190 C50.328,190 10,149.672 10,100 "
        "C10,50.328 50.328,10 100,10 C149.672,10 190,50.328 190,100 Z");
    const Path hook = path_of("M199,0 L300,0 L300,200 L199,200 L199,190 L200.00001,190 L200.00001,10 L199,10 Z");
    // The even-odd rule makes the circle in the plate a hole whichever way it runs. The disc has
    // to fill it completely, and the hook must leave no sliver along x 200, or there would be more
    // than one subpath.
    const Path closed =
        boolean_paths(CombineOp::unite, std::vector<FilledPath>{{plate, FillRule::even_odd}, {disc}, {hook}});
    EXPECT_EQ(split_subpaths(closed).size(), 1) << text_of(closed);

    // But a hole on such an edge is one.
    const Path notched = path_of("M0,0 L600,0 L600,100 L302,100 L302,98 L298,98 L298,100 L0,100 Z"),
               rest = path_of("M0,99 L1,99 L1,100.0001 L599,100.0001 L599,99 L600,99 L600,200 L0,200 Z");
    // The long edges are 0.0001 apart and must merge, but the notch is 4 wide and 2 high and stays
    // as a hole: one subpath for the outside and one for it.
    EXPECT_EQ(split_subpaths(both(CombineOp::unite, notched, rest)).size(), 2);
}

// Once they are turned, rounding takes the ends of the shorter edge off the longer one.
TEST(Combine, TakesEdgesThatTouchForOne) {
    using enum CombineOp;
    const std::string_view plate = "M0,0 L300,0 L300,150 L0,150 Z";
    const struct {
        const char* name;
        CombineOp op;
        std::string_view other;
        // Elements are the corners plus a move and a close. A plate beside the first gives 8
        // corners and 10 elements; one of the same height gives 8, since the points where the two
        // meet stay. A gap of 0.05 is kept, so there are two outlines of 6.
        std::size_t elements;
    } cases[] = {
        {"a plate beside it", unite, "M300,40 L460,40 L460,110 L300,110 Z", 10},
        {"a plate that is a hair away", unite, "M300.01,40 L460,40 L460,110 L300.01,110 Z", 10},
        {"a plate as high that overlaps it by a hair", unite, "M299.99,0 L460,0 L460,150 L299.99,150 Z", 8},
        {"a plate as high that is a hair away", unite, "M300.01,0 L460,0 L460,150 L300.01,150 Z", 8},
        {"a cut that reaches out by a hair", minus_front, "M200,0 L300.01,0 L300.01,150 L200,150 Z", 6},
        {"a plate behind a thin gap", unite, "M300.05,40 L460,40 L460,110 L300.05,110 Z", 12},
        {"a notch", minus_front, "M100,100 L200,100 L200,150 L100,150 Z", 10},
    };
    for (const auto& c : cases)
        for (int degrees = 0; degrees != 90; ++degrees) {
            std::vector<FilledPath> shapes = filled({plate, c.other});
            for (FilledPath& shape : shapes) transform(shape.path, rotation(degrees * M_PI / 180));
            EXPECT_EQ(boolean_paths(c.op, shapes).size(), c.elements) << c.name << " at " << degrees << " degrees";
        }
    for (int degrees = 0; degrees != 90; ++degrees) {
        Path corner = path_of("M0,0 L300,0 L300,100 L130,100 L130,200 L0,200 Z"), along = path_of("M-20,100 L320,100");
        for (Path* path : {&corner, &along}) transform(*path, rotation(degrees * M_PI / 180));
        std::size_t elements = 0;
        for (const Path& part : cut_path({corner}, along)) elements += part.size();
        // The upper part is a rectangle that keeps the inner corner as a fifth point, with 7
        // elements, and the lower one has 6. A sliver along the edge would add to the 13.
        EXPECT_EQ(elements, 13) << "cut along an edge at " << degrees << " degrees";
    }
}

// Their arcs differ by a hair, and would cross again and again.
TEST(Combine, TakesRoundLineEndsOnOnePointForOne) {
    const StrokeShape round{.width = 4, .cap = StrokeCap::round, .join = StrokeJoin::round};
    std::vector<FilledPath> arrow;
    // Shaft and head both end at 60,0, where the round cap of one and the round join of the other
    // have the same centre and radius.
    for (const char* line : {"M0,0 L60,0", "M43,-17 L60,0 L43,17"})
        arrow.push_back({outline_stroke(path_of(line), {}, round)});
    const Path united = boolean_paths(CombineOp::unite, arrow);
    EXPECT_EQ(united.size(), 16) << text_of(united);
    // The shaft, what both cover, and one arm of the head on either side. Slivers between the two
    // arcs would be further pieces.
    EXPECT_EQ(divide_paths(arrow).size(), 4);

    // Circles that were turned stay as round as they were.
    const Path one = path_of(circle);
    for (const Piece& piece : divide_paths(std::vector<FilledPath>{{one}, {transformed(rotation(0.5), one)}}))
        for (const Segment& segment : segments(piece.path))
            for (const double t : {0.0, 0.5}) EXPECT_NEAR(length(point_at(segment, t)), 10, 0.005);

    // But the two edges of a hairline are not one.
    const Path hairline = outline_stroke(path_of("M0,0 C300,0 700,300 1000,1000"), {}, {.width = 0.01});
    // The curve itself spans exactly 1000, and its slanted end adds a little. If the edges, 0.01
    // apart, were taken for one, there would be nothing left to measure.
    EXPECT_GT(bounds(hairline).width(), 1000);
}

TEST(Combine, BearsExtremes) {
    // Thousands of equal outlines take no longer than one.
    const Path one = path_of(circle);
    Path pile;
    for (int i = 0; i != 3000; ++i) pile.insert(pile.end(), one.begin(), one.end());
    // The non-zero rule gives a single circle: a move, four curves and a close. With even-odd,
    // 3000 is an even number of layers everywhere, so nothing is left.
    for (const auto& [rule, elements] : {std::pair(FillRule::non_zero, 6u), {FillRule::even_odd, 0u}})
        EXPECT_EQ(boolean_paths(CombineOp::unite, std::array{FilledPath{pile, rule}}).size(), elements);

    // What counts as tiny must go by the size of the drawing, not by a fixed length: squares of
    // 1e-8 have to come out as exact as large ones. Scaling the result back lets one text serve
    // for all sizes. At 5e7 the coordinates reach 7.5e8, still below the 1e10 that makes a shape
    // empty above.
    for (const double size : {1e-9, 1e-3, 5e7}) {
        std::vector<FilledPath> shapes = filled({low_square, high_square});
        for (FilledPath& shape : shapes) transform(shape.path, scaling(size, size));
        Path result = boolean_paths(CombineOp::intersect, shapes);
        transform(result, scaling(1 / size, 1 / size));
        EXPECT_EQ(text_of(result), "M10,5 L10,10 L5,10 L5,5 L10,5 Z") << size;
    }
}

}  // namespace
