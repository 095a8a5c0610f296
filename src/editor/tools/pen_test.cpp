#include <gtest/gtest.h>

#include "document/paints.h"
#include "editor/canvas/overlay.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/new_object.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "geometry/path_bounds.h"
#include "geometry/path_testing.h"

namespace {

struct Canvas : TestEditor {
    explicit Canvas(const char* tool, std::vector<Node> objects = {}) : TestEditor(std::move(objects)) {
        open_canvas();
        set_tool(**this, tool_named(tool));
    }
    void click(Point at) {
        stage.press(at);
        stage.release();
        stage.advance(1000);  // so that two never make a double click
    }
    void double_click(Point at) {
        for (int i = 0; i != 2; ++i) {
            stage.press(at);
            stage.release();
        }
        stage.advance(1000);
    }
    std::string path(Id id) const { return text_of(std::get<PathObject>(node(id).kind).path); }
};

}  // namespace

TEST(Pen, ClicksMakeCornersAndDragsCurves) {
    Canvas editor("pen");
    editor.click({100, 200});
    editor.stage.drag({200, 100}, {250, 100});
    EXPECT_EQ(editor.drawing().next_id, 2u);  // nothing is in the drawing yet
    run(*editor, "vector::FinishTool");
    EXPECT_EQ(editor.path(2), "M100,200 C100,200 150,100 200,100");
    EXPECT_EQ(*appearance(editor.node(2)), new_line_look(*editor));
    EXPECT_EQ(editor.step(), "Draw line");
    EXPECT_EQ(editor->selection(), std::vector<Id>{2});

    editor.click({300, 300});
    set_tool(*editor, tool_named("select"));  // a single point is no path
    EXPECT_EQ(editor.drawing().next_id, 3u);
}

TEST(Pen, ClosesAtTheFirstPoint) {
    Canvas editor("pen");
    for (const Point at : {Point{100, 200}, {200, 200}, {200, 300}, {106, 203}}) editor.click(at);
    EXPECT_EQ(editor.path(2), "M100,200 L200,200 L200,300 Z");
    EXPECT_EQ(*appearance(editor.node(2)), new_object_look(*editor));
}

TEST(Pen, LinesCanBeSeenOnAShapeOfTheirColor) {
    constexpr Color yellow{1, 1, 0, 1}, black{0, 0, 0, 1};
    Canvas editor("pen", {{.kind = ShapeObject{RectShape{{100, 100, 300, 300}, {}}, plain_fill(yellow)}}});
    editor->fill = yellow;
    const auto color_between = [&](Point start, Point end) {
        editor.click(start);
        editor.click(end);
        run(*editor, "vector::FinishTool");
        set_tool(*editor, tool_named("pen"));
        return std::get<Stroke>(appearance(editor.node(editor->selection().at(0)))->items[0]).paint;
    };
    EXPECT_EQ(color_between({150, 150}, {250, 150}), Paint(Solid{black}));
    EXPECT_EQ(color_between({150, 200}, {150, 400}), Paint(Solid{yellow})) << "it leaves the shape";
}

TEST(Pen, ShowsTheLineAsItWillLook) {
    constexpr Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};
    Stroke stroke{.paint = Solid{blue}};
    stroke.width = 5;
    const Node line{.transform = scaling(2, 2), .kind = PathObject{path_of("M50,300 L100,300"), {}, {{stroke}}}};
    for (const char* tool : {"pen", "curvature"}) {
        Canvas editor(tool, {line});
        editor->stroke = red;
        editor->stroke_width = 20;
        const auto ink = [&] { return build_overlay(*editor).ink.at(0); };
        editor.click({100, 200});
        editor.click({300, 200});
        EXPECT_EQ(ink().color, red);
        EXPECT_NEAR(bounds(ink().area).y0, 190, 0.1) << tool;
        run(*editor, "vector::FinishTool");
        EXPECT_TRUE(build_overlay(*editor).ink.empty());
        if (tool != std::string_view("pen")) continue;
        editor.click({200, 600});  // goes on with the other line
        editor.click({300, 600});
        EXPECT_EQ(ink().color, blue);
        EXPECT_NEAR(bounds(ink().area).x0, 200, 0.1) << "the rest is there";
        EXPECT_NEAR(bounds(ink().area).y0, 595, 0.1);
    }
}

TEST(Pen, ContinuesOpenPaths) {
    // The object is scaled, so what the pen adds has to be brought into its own coordinates.
    Node line{.transform = scaling(2, 2), .kind = PathObject{path_of("M50,100 L100,100"), {}, {}}};
    Canvas editor("pen", {line});
    editor->select({2});
    editor.click({203, 200});
    editor.click({300, 300});
    run(*editor, "vector::CancelTool");
    EXPECT_EQ(editor.path(2), "M50,100 L100,100 L150,150");

    editor.click({100, 200});  // from its start
    editor.click({100, 300});
    editor.click({300, 300});  // closes it
    EXPECT_EQ(editor.path(2), "M50,150 L50,100 L100,100 L150,150 Z") << "it still runs the same way";

    const std::size_t steps = editor->document()->history.steps.size();
    editor.click({100, 200});  // closed now: a new path begins
    run(*editor, "vector::FinishTool");
    EXPECT_EQ(editor->document()->history.steps.size(), steps);
}

TEST(Pen, ContinuesBetweenWholePixels) {
    Canvas editor("pen", {Node{.kind = PathObject{path_of("M1.5,1.5 L5.5,5.5"), {}, {}}}});
    editor->view().zoom_to(40, {});
    editor->view().pan_by(-editor->view().pan());
    change_preferences([](Preferences& wanted) { wanted.snap_pixels = true; });
    editor.click({220, 220});
    editor.click({400, 80});
    editor.stage.press({497, 93}, gui::MouseButton::left, {.shift = true});
    editor.stage.release({.shift = true});
    editor.click({60, 60});
    change_preferences([](Preferences& wanted) { wanted.snap_pixels = false; });
    EXPECT_EQ(editor.path(2), "M1.5,1.5 L5.5,5.5 L10,2 L12,2 Z");
}

TEST(Pen, KeysHelpWhileDrawing) {
    Canvas editor("pen");
    const gui::Modifiers shift{.shift = true}, alt{.alt = true};
    editor.click({100, 200});
    editor.stage.press({200, 209}, gui::MouseButton::left, shift);  // level with the last point
    editor.stage.move({200, 250}, shift);
    editor.stage.move({240, 300}, alt);  // turns one handle alone
    editor.stage.release(alt);
    editor.click({300, 300});
    run(*editor, "vector::Undo");  // takes back the last point, not the last step
    run(*editor, "vector::FinishTool");
    const std::string turned = editor.path(2);
    EXPECT_TRUE(turned.starts_with("M100,200 C100,200 20")) << turned;

    editor.stage.drag({400, 400}, {450, 400});
    editor.click({400, 400});  // goes on without a curve
    editor.click({500, 500});
    run(*editor, "vector::FinishTool");
    EXPECT_EQ(editor.path(3), "M400,400 L500,500");

    editor.click({100, 500});
    run(*editor, "vector::Delete");  // the point, not what is selected
    run(*editor, "vector::FinishTool");
    EXPECT_EQ(editor.drawing().next_id, 4u);
}

TEST(Pen, ClosesWithShift) {
    for (const char* tool : {"pen", "curvature"}) {
        Canvas editor(tool);
        for (const Point at : {Point{100, 200}, {200, 200}, {230, 300}}) editor.click(at);
        editor.stage.press({100, 200}, gui::MouseButton::left, {.shift = true});
        editor.stage.release({.shift = true});
        ASSERT_EQ(editor.drawing().next_id, 3u);
        EXPECT_TRUE(editor.path(2).ends_with("Z")) << editor.path(2);
    }
}

TEST(Pen, BeginsNothingThatNoLayerTakes) {
    for (const char* tool : {"pen", "curvature"}) {
        Canvas editor(tool);
        edit(*editor, "Lock", [](Edit& e) { find_node_mut(e.drawing(), 1)->locked = true; });
        editor.click({100, 200});
        EXPECT_FALSE(editor->canvas_tool().has_begun());
    }
}

TEST(CurvePen, FlowsThroughPoints) {
    Canvas editor("curvature");
    editor.click({100, 200});
    editor.click({160, 260});
    editor.double_click({220, 200});  // sets the last point and ends there
    EXPECT_EQ(editor.path(2), "M100,200 C110,210 140,260 160,260 C180,260 210,210 220,200");

    editor.click({300, 300});
    editor.click({360, 360});
    editor.double_click({300, 300});  // a corner
    editor.click({420, 300});
    editor.click({300, 300});  // closes
    EXPECT_EQ(editor.path(3), "M300,300 C320,320 340,360 360,360 C380,360 430,310 420,300 C410,290 340,300 300,300 Z");
}
