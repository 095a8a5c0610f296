#include <gmock/gmock.h>

#include "document/drawing_testing.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/tool.h"
#include "geometry/curve.h"
#include "geometry/path_bounds.h"
#include "geometry/path_testing.h"

namespace {

struct Canvas : TestEditor {
    explicit Canvas(std::vector<Node> objects) : TestEditor(std::move(objects)) {
        open_canvas();
        set_tool(**this, tool_named("reshape"));
    }
    void brush(Point from, Point to, int moves = 1) {
        stage.press(from);
        for (int i = 1; i <= moves; ++i) stage.move(lerp(from, to, 1.0 * i / moves));
        stage.release();
    }
    const Path& path(Id id) const { return std::get<PathObject>(node(id).kind).path; }
};

Node rectangle(Rect rect) { return {.kind = ShapeObject{RectShape{rect, {}}, {{Fill{}}}}}; }

}  // namespace

TEST(Reshape, PushesWhatIsUnderTheBrush) {
    Canvas editor({rectangle({100, 100, 400, 300}), rectangle({100, 400, 400, 500})});
    const Document before = editor.drawing();
    editor.brush({250, 80}, {250, 140}, 10);
    EXPECT_EQ(editor.step(), "Reshape brush");
    EXPECT_FALSE(contains(editor.path(2), {}, {250, 105}));
    EXPECT_TRUE(contains(editor.path(2), {}, {210, 105}));
    // All that the brush did not reach keeps its points.
    EXPECT_TRUE(text_of(editor.path(2)).ends_with("L400,100 L400,300 L100,300 Z")) << text_of(editor.path(2));
    EXPECT_LT(editor.path(2).size(), 16u);
    EXPECT_EQ(editor.node(3), *find_node(before, 3)->node);

    EXPECT_EQ(editor->document()->history.steps.size(), 2u);
    run(*editor, "vector::Undo");
    EXPECT_EQ(editor.drawing(), before);
    editor.brush({250, 80}, {250, 80});
    editor.brush({600, 80}, {600, 140});
    EXPECT_EQ(editor.drawing(), before) << "a click, then nothing near";
}

TEST(Reshape, PassesOverNothingWhenItIsQuick) {
    Canvas editor({{.transform = scaling(2, 2), .kind = PathObject{path_of("M1000,0 L1000,2000"), {}, {{Stroke{}}}}}});
    editor->view().zoom_to(0.25, {});
    editor->view().pan_by(-editor->view().pan());
    editor.brush({100, 500}, {900, 500});
    EXPECT_GT(bounds(editor.path(2)).x1, 1005);
    EXPECT_LT(bounds(editor.path(2)).x1, 1060);
}

TEST(Reshape, ChangesTheSelectionAlone) {
    Canvas editor(
        {rectangle({100, 100, 200, 200}), group(0, {box(50, {100, 100, 200, 200})}), rectangle({100, 100, 200, 200})});
    edit(*editor, "Lock", [](Edit& e) { find_node_mut(e.drawing(), 4)->locked = true; });
    const Document before = editor.drawing();
    editor->select({3, 4});
    editor.brush({150, 80}, {150, 120});
    EXPECT_EQ(editor.node(2), *find_node(before, 2)->node);
    EXPECT_NE(editor.node(50), *find_node(before, 50)->node);
    EXPECT_EQ(editor.node(4), *find_node(before, 4)->node);
}

TEST(Reshape, HasSevenKinds) {
    const struct {
        const char* kind;
        int area, length;  // of a circle in its middle, in percent of what they were
        int turn;          // of its first point, in degrees
    } cases[] = {
        {"push", 100, 100, 0},  {"twirl", 100, 100, 10}, {"pinch", 70, 84, 0},     {"bloat", 124, 111, 0},
        {"scallop", 80, 95, 0}, {"spikes", 105, 112, 0}, {"wrinkle", 101, 102, 0},
    };
    for (int kind = 0; const auto& c : cases) {
        Canvas editor({{.kind = ShapeObject{EllipseShape{{280, 280, 320, 320}, {}}, {{Fill{}}}}}});
        editor.open_window();
        editor.stage.click("reshape-kind/#" + std::to_string(kind++));
        const Drag drag = editor->canvas_tool().press(*editor, {.at = {300, 300}});
        for (int i = 0; i != 20; ++i) drag->move(*editor, {.at = {300 + i % 2 * 0.1, 300}});
        drag->release(*editor, {});
        const Path& path = editor.path(2);
        EXPECT_NEAR(100 * signed_area(path) / (std::numbers::pi * 20 * 20), c.area, 2) << c.kind;
        EXPECT_NEAR(100 * arc_length(path, 0.01) / (std::numbers::pi * 40), c.length, 2) << c.kind;
        const Point first = path[0].points[0] - Point{300, 300};
        EXPECT_NEAR(std::atan2(first.y, first.x) * 180 / std::numbers::pi, c.turn, 1) << c.kind;
    }
}
