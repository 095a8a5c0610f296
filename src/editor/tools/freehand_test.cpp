#include "editor/tools/freehand.h"

#include <gmock/gmock.h>

#include "document/bounds.h"
#include "document/drawing_testing.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/tool_options.h"
#include "geometry/path_bounds.h"
#include "geometry/path_testing.h"

namespace {

struct Hand : TestEditor {
    using TestEditor::TestEditor;

    void draw(
        const char* tool, const std::vector<Point>& points, Pointer p = {},
        float (*pressure)(std::size_t) = [](std::size_t) { return 1.f; }) {
        set_tool(**this, tool_named(tool));
        p.at = points[0];
        p.pressure = pressure(0);
        const Drag drag = entity->canvas_tool()->press(**this, p);
        if (!drag) return;
        for (std::size_t i = 1; i < points.size(); ++i) {
            p.at = points[i];
            p.pressure = pressure(i);
            drag->move(**this, p);
        }
        drag->release(**this, p);
    }
    const PathObject& path(Id id) const { return std::get<PathObject>(node(id).kind); }
    const Stroke& stroke(Id id) const { return std::get<Stroke>(path(id).appearance.items.at(0)); }
    double area(Id id) const {  // of outlines without curves
        return std::abs(signed_area(node_world_path(drawing(), id)->path));
    }
    std::vector<Id> objects() const {
        std::vector<Id> ids;
        for (const auto& node : *children(*drawing().layers[0])) ids.push_back(node->id);
        return ids;
    }
};

// As a hand draws: never quite where it means to.
std::vector<Point> circle(double turn, double radius = 100) {
    std::vector<Point> points;
    for (double angle = 0; angle < turn; angle += 0.05)
        points.push_back(Point{300, 300} +
                         (radius + 0.4 * std::sin(angle * 40)) * Point{std::cos(angle), std::sin(angle)});
    return points;
}

using testing::ElementsAre;

}  // namespace

TEST(Freehand, LinesAreSmoothAndCloseNearTheirStart) {
    Hand hand;
    hand.draw("pencil", circle(3));
    EXPECT_EQ(hand.step(), "Pencil");
    EXPECT_LE(hand.path(2).path.size(), 5u) << text_of(hand.path(2).path);
    EXPECT_NE(hand.path(2).path.back().verb, Verb::close);
    hand.draw("pencil", circle(6.28));
    EXPECT_LE(hand.path(3).path.size(), 8u) << text_of(hand.path(3).path);
    EXPECT_EQ(hand.path(3).path.back().verb, Verb::close);
    EXPECT_THAT(hand->selection(), ElementsAre(3));
    hand.draw("pencil", {{10, 10}});  // a click
    EXPECT_EQ(hand->document()->history.steps.size(), 3u);
}

TEST(Freehand, BrushesFollowThePen) {
    Hand hand;
    hand.draw("brush", circle(3));
    EXPECT_EQ(hand.stroke(2).profile, (WidthProfile{{{0, 0}, {0.5, 1}, {1, 0}}}));
    EXPECT_EQ(hand.stroke(2).width, tool_options(*hand).brush_size);
    hand.draw("brush", circle(4.98), {}, [](std::size_t i) { return i / 100.f; });
    const auto& widths = hand.stroke(3).profile->points;
    EXPECT_EQ(widths.size(), 26u);
    EXPECT_EQ(widths.front(), (std::array{0.0, static_cast<double>(0.05f)}));
    EXPECT_EQ(widths.back(), (std::array{1.0, static_cast<double>(0.99f)}));
}

TEST(Freehand, BlobsMeltWithTheirColorAlone) {
    Hand hand({box(0, {0, 0, 10, 10}), box(0, {100, 0, 110, 10}), box(0, {0, 100, 200, 110}), box(0, {0, 50, 10, 60})});
    hand->fill = Color{};
    edit(*hand, "Change", [](Edit& e) {
        find_node_mut(e.drawing(), 3)->opacity = 0.5f;
        find_node_mut(e.drawing(), 5)->locked = true;
    });
    hand.draw("blob", {{5, 5}, {50, 5}, {105, 5}});
    EXPECT_THAT(hand.objects(), ElementsAre(3, 4, 5, 6));
    hand.draw("blob", {{5, 5}, {5, 55}});
    EXPECT_THAT(hand.objects(), ElementsAre(3, 4, 5, 7));
    EXPECT_NEAR(bounds(hand.path(7).path).y1, 58, 0.1);
}

TEST(Freehand, TheEraserChangesWhatItTouches) {
    Hand hand({box(0, {0, 0, 100, 100}), box(0, {60, 200, 61, 201}),
               Node{.kind = PathObject{path_of("M0,50 L200,60"), {}, {{Stroke{}}}}}, box(0, {150, 0, 250, 50})});
    const Node far = hand.node(5);
    tool_options(*hand).brush_size = 5;
    hand.draw("eraser", {{50, -20}, {50, 200}, {80, 200}, {170, 100}});  // around the corner of the last one
    EXPECT_EQ(hand.step(), "Erase");
    EXPECT_THAT(hand.objects(), ElementsAre(2, 4, 5));
    EXPECT_NEAR(hand.area(2), 100 * 90, 1);
    EXPECT_TRUE(std::holds_alternative<PathObject>(hand.node(4).kind));
    EXPECT_EQ(text_of(hand.path(4).path), "M0,50 L200,60");
    EXPECT_EQ(hand.node(5), far);
}

TEST(Freehand, CombineJoinsOrRemovesTheCrossedParts) {
    for (const bool alt : {false, true}) {
        Hand hand({box(0, {0, 0, 20, 20}), box(0, {10, 0, 30, 20})});
        hand.draw("builder", {{5, 5}, {15, 5}});
        EXPECT_EQ(hand->document()->history.steps.size(), 1u);  // nothing is selected
        hand->select({2, 3});
        hand.draw("builder", {{5, 5}, {15, 5}}, {.alt = alt});
        ASSERT_EQ(hand->selection().size(), 1u);
        std::vector<int> areas;
        for (const auto& piece : *children(hand.node(hand->selection()[0])))
            areas.push_back(std::lround(hand.area(piece->id)));
        EXPECT_THAT(areas, testing::UnorderedElementsAreArray(alt ? std::vector{200} : std::vector{400, 200}));
    }
}

TEST(Scissors, OpenClosedLinesAndDivideOpenOnes) {
    Node square = box(0, {0, 0, 100, 100});
    square.opacity = 0.5f;
    Hand hand({square, Node{.transform = translation({0, 200}), .kind = PathObject{path_of("M0,0 L100,0 L100,100")}}});
    hand.draw("scissors", {{50, 1}});
    EXPECT_THAT(hand->selection(), ElementsAre(4));
    EXPECT_EQ(text_of(hand.path(4).path), "M50,0 L100,0 L100,100 L0,100 L0,0 L50,0");
    EXPECT_EQ(hand.node(4).opacity, 0.5f);
    hand.draw("scissors", {{99, 201}});  // at its corner
    EXPECT_THAT(hand->selection(), ElementsAre(5, 6));
    EXPECT_EQ(text_of(hand.path(5).path), "M0,0 L100,0");
    EXPECT_EQ(text_of(hand.path(6).path), "M100,0 L100,100");
    hand.draw("scissors", {{0, 200}});  // an end already
    EXPECT_EQ(hand->document()->history.steps.size(), 3u);
}

TEST(Knife, DividesWhatItCrosses) {
    Hand hand({Node{.kind = PathObject{path_of("M0,0 L100,0 L100,100 L0,100 Z M40,40 L60,40 L60,60 L40,60 Z"),
                                       FillRule::even_odd,
                                       {{Fill{}}}}},
               box(0, {45, 150, 150, 160})});
    hand.draw("knife", {{50, -10}, {50, 155}});  // ends within the other one
    EXPECT_THAT(hand.objects(), ElementsAre(4, 5, 3));
    EXPECT_THAT(hand->selection(), ElementsAre(4, 5));
    EXPECT_NEAR(hand.area(4), 4800, 1);
    EXPECT_NEAR(hand.area(5), 4800, 1);
}

TEST(Bucket, FillsPaintRegions) {
    Hand hand({box(0, {0, 0, 100, 100}), group(0, {box(50, {200, 0, 300, 100})})});
    edit(*hand, "Change", [](Edit& e) { find_node_mut(e.drawing(), 3)->live_paint = true; });
    hand->fill = Color{1, 0, 0, 1};
    hand.draw("bucket", {{50, 50}});
    EXPECT_EQ(hand.step(), "Change");
    hand.draw("bucket", {{250, 50}});
    EXPECT_EQ(hand.step(), "Paint bucket");
    edit(*hand, "No fill", [](Edit& e) { appearance(*find_node_mut(e.drawing(), 50))->items.clear(); });
    hand.draw("bucket", {{250, 50}});
    EXPECT_EQ(hand.path(50).appearance.items[0], PaintItem(Fill{Solid{*hand->fill}}));
}
