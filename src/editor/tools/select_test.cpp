#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/commands/arrange.h"
#include "document/paints.h"
#include "editor/canvas/overlay.h"
#include "editor/editor_testing.h"
#include "editor/preferences.h"
#include "editor/tool.h"

namespace {

using Ids = std::vector<Id>;

Node square(Rect rect) { return {.kind = ShapeObject{RectShape{rect, {}}, {{Fill{Solid{{1, 0, 0, 1}}}}}}}; }

// Two squares, 2 and 3, and a group 4 with one more, 5. A point of the drawing is a pixel of the window.
struct Canvas : TestEditor {
    Canvas() : TestEditor({square({100, 100, 200, 200}), square({300, 100, 400, 200}), group()}) {
        change_preferences([](Preferences& p) { p = {.snap_points = false, .smart_guides = false}; });
        open_canvas();
    }
    static Node group() {
        Node inside = square({100, 300, 200, 400});
        inside.id = 5;
        return {.kind = Group{{inside}}};
    }
    void click(Point at, gui::Modifiers modifiers = {}) {
        stage.advance(1000);
        stage.press(at, gui::MouseButton::left, modifiers);
        stage.release(modifiers);
    }
    void double_click(Point at) {
        click(at);
        stage.press(at);
        stage.release();
    }
    void drag(Point from, Point to, gui::Modifiers modifiers = {}) {
        stage.advance(1000);
        stage.press(from, gui::MouseButton::left, modifiers);
        stage.move(midpoint(from, to), modifiers);
        stage.move(to, modifiers);
        stage.release(modifiers);
    }
    Rect box(Id id) { return *node_world_bounds(drawing(), id, Extent::geometric); }
};

}  // namespace

TEST(Select, ClicksChooseObjects) {
    Canvas c;
    c.click({150, 150});
    EXPECT_EQ(c->selection(), Ids{2});
    c.click({350, 150}, {.shift = true});
    EXPECT_EQ(c->selection(), (Ids{2, 3}));
    c.click({150, 150}, {.shift = true});
    EXPECT_EQ(c->selection(), Ids{3});
    c.click({150, 350});
    EXPECT_EQ(c->selection(), Ids{4});
    c.click({212, 288});  // where dragging turns it
    EXPECT_EQ(c->selection(), Ids{});
    c.click({150, 350});
    c.click({700, 500});
    EXPECT_EQ(c->selection(), Ids{});
    c.drag({50, 150}, {320, 180});  // across the edges of both squares
    EXPECT_EQ(c->selection(), (Ids{2, 3}));
    c.drag({120, 120}, {180, 180});  // that is a move
    EXPECT_EQ(c.step(), "Move");
}

TEST(Select, AFrameTakesWhatRunsThroughIt) {
    TestEditor editor({Node{.kind = ShapeObject{EllipseShape{{100, 100, 300, 300}}, plain_stroke({})}}});
    editor.open_canvas();
    for (const double end : {120, 140}) {
        editor.stage.press({110, 110});
        editor.stage.move({end, end});
        editor.stage.release();
        EXPECT_EQ(editor->selection(), end == 120 ? Ids{} : Ids{2});
    }
}

TEST(Select, AFrameTakesWhatIsNotCroppedAway) {
    for (const NodeKind& cropped :
         {NodeKind(ImageObject{.rect = {0, 0, 900, 900}}), NodeKind(PathObject{rect_path({0, 0, 900, 900}), {}, {}})}) {
        ClipGroup crop{Node{.id = 50, .kind = PathObject{rect_path({200, 200, 250, 250})}}, {}};
        crop.children.push_back(Node{.id = 51, .kind = cropped});
        TestEditor c({Node{.kind = crop}});
        c.open_canvas();
        for (const double end : {150, 210, 300}) {
            c.stage.press({110, 110});
            c.stage.move({end, end});
            c.stage.release();
            EXPECT_EQ(c->selection(), end == 150 ? Ids{} : Ids{2});
        }
    }
}

TEST(Select, AClickOnOneOfSeveralLinesTheOthersUpWithIt) {
    Canvas c;
    change_preferences([](Preferences& p) { p.advanced = true; });
    c->select({2, 3});
    c.drag({350, 150}, {350, 250});
    run(*c, "vector::AlignLeft");
    EXPECT_EQ(c.box(3).x0, 100) << "moving them doesn't choose it";
    run(*c, "vector::Undo");
    c.click({350, 250});
    run(*c, "vector::AlignLeft");
    EXPECT_EQ(c.box(2).x0, 300);
}

TEST(Select, DoubleClicksEnterGroups) {
    Canvas c;
    c.double_click({102, 302});  // where the first click brings a handle
    EXPECT_EQ(c->document()->isolated_group, 4u);
    EXPECT_EQ(c->selection(), Ids{5});
    run(*c, "vector::SelectAll");
    EXPECT_EQ(c->selection(), Ids{5}) << "a Delete there leaves the page alone";
    c.stage.press({150, 350});
    c.stage.move({250, 350});
    run(*c, "vector::CancelTool");
    c.stage.release();
    EXPECT_TRUE(c->document()->isolated_group) << "only the drag ended";
    c.click({150, 350});
    EXPECT_EQ(c->selection(), Ids{5});
    c.double_click({700, 500});
    EXPECT_FALSE(c->document()->isolated_group);
    c.double_click({102, 302});
    run(*c, "vector::ToolLasso");
    c.stage.press({80, 280});
    for (const Point at : {Point{220, 280}, {220, 320}, {80, 320}}) c.stage.move(at);
    c.stage.release();
    EXPECT_EQ(c->selection(), Ids{5});
    c.stage.key("down");
    EXPECT_TRUE(c->document()->isolated_group);
    c->select({2});
    c.stage.key("down");
    EXPECT_FALSE(c->document()->isolated_group) << "what people work on never looks pale";

    const Id group = c->document()->isolated_group.emplace(4);
    edit(*c, "Delete", [&](Edit& e) { delete_selection(e.drawing(), std::array{group}); });
    EXPECT_FALSE(c->document()->isolated_group) << "it is gone";
    run(*c, "vector::Undo");

    c->select({2});
    run(*c, "vector::NewSymbol");
    run(*c, "vector::BreakSymbol");
    c->document()->isolated_group = c->selection()[0];
    run(*c, "vector::Undo");
    EXPECT_FALSE(c->document()->isolated_group) << "nobody works in a symbol's copy";
    run(*c, "vector::Undo");

    run(*c, "vector::ToolGroupSelect");
    for (const Id expected : {5, 4, 4}) {
        c.click({150, 350});
        EXPECT_EQ(c->selection(), Ids{expected});
    }
}

TEST(Select, DoubleClicksReachWhatAMaskShows) {
    Canvas c;
    edit(*c, tr("Move"), [](Edit& e) { find_node_mut(e.drawing(), 3)->transform = translation({-180, 0}); });
    c->select({2, 3});
    run(*c, "vector::MakeClip");
    c.double_click({150, 150});
    c.click({150, 150});
    EXPECT_EQ(c->selection(), Ids{2});
}

TEST(Select, DragsMoveScaleAndTurn) {
    const struct {
        const char* name;
        Point from, to;
        gui::Modifiers modifiers;
        const char* step;
        Rect expected;
    } cases[] = {
        {"moves", {150, 150}, {170, 180}, {}, "Move", {120, 130, 220, 230}},
        {"moves along one axis", {150, 150}, {190, 160}, {.shift = true}, "Move", {140, 100, 240, 200}},
        {"scales by a handle", {200, 200}, {250, 300}, {}, "Resize", {100, 100, 250, 300}},
        {"keeps proportions", {200, 200}, {250, 300}, {.shift = true}, "Resize", {100, 100, 300, 300}},
        {"scales around the middle", {200, 150}, {220, 150}, {.alt = true}, "Resize", {80, 100, 220, 200}},
        {"flips", {200, 150}, {50, 150}, {}, "Resize", {50, 100, 100, 200}},
        {"never flattens", {200, 150}, {100, 150}, {}, "Opened", {100, 100, 200, 200}},
        {"turns from outside a corner", {212, 212}, {88, 212}, {}, "Rotate", {100, 100, 200, 200}},
        {"rounds corners", {114, 114}, {130, 130}, {}, "Corners", {100, 100, 200, 200}},
    };
    for (const auto& each : cases) {
        Canvas c;
        c->select({2});
        if (each.modifiers.shift) {  // which at the press would deselect
            c.stage.press(each.from);
            c.stage.move(each.to, each.modifiers);
            c.stage.release(each.modifiers);
        } else {
            c.drag(each.from, each.to, each.modifiers);
        }
        const Rect box = c.box(2);
        for (double Rect::*side : {&Rect::x0, &Rect::y0, &Rect::x1, &Rect::y1})
            EXPECT_NEAR(box.*side, each.expected.*side, 1e-6) << each.name;
        EXPECT_EQ(c.step(), each.step) << each.name;
        EXPECT_FALSE(c->document()->preview) << each.name;
    }
}

TEST(Select, AHandThatTremblesStillClicks) {
    Canvas c;
    change_preferences([](Preferences& p) { p = {}; });
    // Where it would jump back to the line of the other square.
    edit(*c, tr("Move"), [](Edit& e) { find_node_mut(e.drawing(), 3)->transform = translation({0, 2}); });
    c->select({3});
    for (const char* tool : {"select", "direct"})
        for (const Point at : {Point{350, 150}, {300, 102}, {400, 202}}) {
            set_tool(*c, tool_named(tool));
            c.drag(at, at + Point{1, 1});
            EXPECT_EQ(c.box(3), (Rect{300, 102, 400, 202})) << tool;
        }
    set_tool(*c, &select_tool);
    c.drag({150, 350}, {153.5, 350});  // too far for a first click
    c.stage.press({153.5, 350});
    c.stage.release();
    EXPECT_FALSE(c->document()->isolated_group);
}

TEST(Select, KeysCountWhileThePointerRests) {
    Canvas c;
    c->select({2});
    c.stage.press({200, 200});
    c.stage.move({250, 300});
    c.stage.key("shift-x");
    EXPECT_EQ(c->selection_bounds(), (Rect{100, 100, 300, 300}));
    c.stage.release();
}

TEST(Select, AnglesCountAsInTheInspector) {
    Canvas c;
    c->select({2});
    c.stage.press({212, 212});
    c.stage.move({88, 212});  // clockwise
    EXPECT_EQ(build_overlay(*c).pointer_label->text, "-90°");
    c.stage.release();
}

TEST(Select, TakesStraightLinesByTheirEndsAndMiddle) {
    TestEditor editor({{.kind = ShapeObject{LineShape{{100, 100}, {200, 100}}, plain_stroke({})}}});
    change_preferences([](Preferences& p) { p = {.snap_points = false, .smart_guides = false}; });
    editor.open_canvas();
    editor->select({2});
    const auto drag = [&](Point from, Point to) {
        editor.stage.press(from);
        editor.stage.move(to);
        editor.stage.release();
        return std::get<LineShape>(std::get<ShapeObject>(editor.node(2).kind).shape);
    };
    EXPECT_EQ(drag({200, 100}, {300, 100}), (LineShape{{100, 100}, {300, 100}}));
    EXPECT_EQ(drag({200, 100}, {220, 130}), (LineShape{{120, 130}, {320, 130}}));
    EXPECT_EQ(drag({320, 130}, {320, 230}), (LineShape{{120, 130}, {320, 230}}));
}

TEST(Select, SidesOfThinBordersStaySharpButReachGuides) {
    Stroke border;
    border.width = 1;
    TestEditor field({{.kind = ShapeObject{RectShape{{100.5, 100.5, 200.5, 200.5}, {}}, {{border}}}}});
    edit(*field, tr("Guide"), [](Edit& e) { e.state.settings.edit().guides = {{GuideAxis::vertical, 300}}; });
    change_preferences([](Preferences& p) { p = {.snap_pixels = true}; });
    field.open_canvas();
    field->select({2});
    for (const auto& [from, to, side] : {std::tuple(200.5, 230.2, 230.5), {230.5, 298, 300}}) {
        field.stage.press({from, 150.5});
        field.stage.move({to, 150.5});
        field.stage.release();
        EXPECT_NEAR(field->selection_bounds()->x1, side, 1e-9);
    }
    change_preferences([](Preferences& p) { p = {}; });
}

TEST(Select, SnappingNeverHoldsBackWhatIsDragged) {
    Canvas c;
    change_preferences([](Preferences& p) { p = {}; });
    c->select({4});
    c.stage.press({200, 400});
    for (const double by : {4., 6., 8.}) {
        c.stage.move({200 + by, 400 + by});
        EXPECT_EQ(c->selection_bounds()->x1, 200 + by);  // its own corners are no place to rest
    }
    c.stage.release();

    c->select({3});
    for (int i = 0; i != 3; ++i) c.stage.key("down");  // nearly level with the other square
    c.stage.press({350, 150});
    c.stage.move({500, 152}, {.shift = true});
    c.stage.release();
    EXPECT_EQ(c.box(3).y0, 103);
}

TEST(Select, TheBoxFollowsACopyThatIsDragged) {
    Canvas c;
    c->select({2});
    const gui::Modifiers alt{.alt = true};
    c.stage.press({150, 150}, gui::MouseButton::left, alt);
    for (const double y : {200, 250}) c.stage.move({150, y}, alt);
    EXPECT_EQ(c->selection_bounds()->y0, 200);
    c.stage.release(alt);
}

TEST(Select, ThePointsToolMovesWhatIsPressedWithShiftAlone) {
    Canvas c;
    set_tool(*c, tool_named("direct"));
    c->select({2});
    c.drag({350, 150}, {370, 150}, {.shift = true});
    EXPECT_EQ(c->selection(), (Ids{2, 3}));
    EXPECT_EQ(c.box(3).x0, 320);
    EXPECT_EQ(c.box(2).x0, 100);
}

TEST(Select, AltCopiesAndUndoTakesTheCopyBack) {
    Canvas c;
    c.drag({150, 150}, {150, 250}, {.alt = true});
    EXPECT_EQ(c.step(), "Duplicate");
    ASSERT_EQ(c->selection().size(), 1u);
    EXPECT_EQ(c.box(c->selection()[0]).y0, 200);
    EXPECT_EQ(c.box(2).y0, 100);
    c.stage.window().focus(c->canvas_focus);
    run(*c, "vector::Undo");
    EXPECT_EQ(c->selection(), Ids{2});
}

TEST(Select, KeysNudgeAndCancel) {
    Canvas c;
    c.click({150, 150});
    c.stage.key("right");
    c.stage.key("shift-down");
    EXPECT_EQ(c.box(2), (Rect{101, 110, 201, 210}));
    EXPECT_EQ(c->document()->history.current, 1u);  // both are one step
    c->select({3});
    c.stage.key("right");
    EXPECT_EQ(c->document()->history.current, 2u);
    c->select({2});

    c.stage.press({150, 150});
    c.stage.move({300, 300});
    run(*c, "vector::CancelTool");
    c.stage.release();
    EXPECT_EQ(c.box(2), (Rect{101, 110, 201, 210}));
    c.stage.press({150, 150});
    c.stage.move({300, 300});
    run(*c, "vector::ToolPen");  // a moment before the button is up
    c.stage.release();
    EXPECT_EQ(c.box(2), (Rect{251, 260, 351, 360}));
    run(*c, "vector::ToolSelect");
    run(*c, "vector::CancelTool");
    EXPECT_EQ(c->selection(), Ids{});
}

TEST(TransformTools, ClicksSetThePivot) {
    Canvas c;
    c->select({2});
    run(*c, "vector::ToolRotate");
    c.click({100, 100});
    c.drag({200, 100}, {100, 200});
    EXPECT_EQ(c.step(), "Rotate");
    EXPECT_NEAR(c.box(2).x0, 0, 1e-6);
    EXPECT_NEAR(c.box(2).y1, 200, 1e-6);

    c->select({3});
    run(*c, "vector::ToolScale");
    c.click({300, 100});
    c.drag({400, 200}, {450, 250}, {.alt = true});  // from the middle all the same
    EXPECT_EQ(c.box(3), (Rect{250, 50, 450, 250}));
    EXPECT_FALSE(c.stage.window().dialog_open());
    run(*c, "vector::ToolShear");
    c.click({350, 150});
    c.drag({350, 250}, {450, 250});
    EXPECT_EQ(c.step(), "Slant");
    EXPECT_NEAR(c.box(3).width(), 400, 1e-6);
    c.click({350, 150}, {.alt = true});
    EXPECT_TRUE(c.stage.window().dialog_open()) << "asks for an angle";
}

TEST(Lasso, TakesWhatItReaches) {
    Canvas c;
    run(*c, "vector::ToolLasso");
    c.stage.press({80, 80});
    for (const Point at : {Point{220, 80}, {220, 120}, {80, 120}}) c.stage.move(at);
    c.stage.release();
    EXPECT_EQ(c->selection(), Ids{2});
    EXPECT_EQ(c->document()->selected_points.size(), 2u);
    edit(*c, "Crop", [](Edit& e) {
        ClipGroup crop{Node{.id = 50, .kind = PathObject{rect_path({500, 400, 550, 450})}}, {}};
        crop.children.push_back(Node{.id = 51, .kind = ImageObject{.rect = {490, 390, 900, 900}}});
        add_to_layer(e.drawing(), 0, {.id = 52, .kind = std::move(crop)});
    });
    c.stage.press({495, 395});
    for (const Point at : {Point{555, 395}, {555, 455}, {495, 455}}) c.stage.move(at);
    c.stage.release();
    EXPECT_EQ(c->selection(), Ids{52}) << "the part of a picture that shows";
}

TEST(ViewTools, MoveAndZoomTheView) {
    Canvas c;
    c.stage.press({500, 500}, gui::MouseButton::middle);
    c.stage.move({510, 520});
    c.stage.release();
    EXPECT_EQ(c->view().pan(), (Point{10, 20}));
    run(*c, "vector::ToolZoom");
    c.click({210, 220});
    c.stage.advance(300);
    EXPECT_EQ(c->view().zoom(), 1.5);
    const Point under = c->view().to_document({210, 220});
    EXPECT_NEAR(under.x, 200, 1e-6);
    EXPECT_NEAR(under.y, 200, 1e-6);
    c.stage.wheel("canvas", {0, 100}, {.ctrl = true});
    EXPECT_LT(c->view().zoom(), 1.5);
    c.stage.wheel("canvas", {-200, 0}, {.alt = true});
    EXPECT_GT(c->view().zoom(), 1.5);
}

TEST(ViewTools, WhatIsDraggedStaysUnderThePointerWhileTheViewScrolls) {
    Canvas c;
    c.stage.press({150, 150});
    c.stage.move({600, 400});  // the middle of the canvas, where the wheel turns
    c.stage.wheel("canvas", {0, 100});
    EXPECT_EQ(c->pointer, (Point{600, 500}));
    c.stage.press({600, 400}, gui::MouseButton::middle);
    c.stage.move({600, 300});
    c.stage.release();
    EXPECT_EQ(c->view().pan(), (Point{0, -200}));
    c.stage.release();
    EXPECT_EQ(c.box(2), (Rect{550, 450, 650, 550}));
}

TEST(Guides, ComeFromRulersAndGoBack) {
    Canvas c;
    change_preferences([](Preferences& p) { p.rulers = true; });
    const auto guides = [&] { return c->document()->history.state().settings->guides; };
    c.drag({500, 10}, {500, 260});
    ASSERT_EQ(guides(), (std::vector<Guide>{{GuideAxis::horizontal, 260}}));
    c.drag({500, 260}, {500, 300});
    EXPECT_EQ(guides()[0].at, 300);
    c.drag({500, 300}, {500, 5});
    EXPECT_TRUE(guides().empty());
    EXPECT_EQ(c.step(), "Clear Guides");
    c.click({500, 10});
    EXPECT_TRUE(guides().empty());
}
