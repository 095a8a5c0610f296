#include <gtest/gtest.h>

#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/new_object.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "editor/tool_options.h"

namespace {

const LiveShape& shape(const TestEditor& editor, Id id) { return std::get<ShapeObject>(editor.node(id).kind).shape; }

}  // namespace

TEST(Shapes, LinesDrawnWithShiftRestOnWholePixels) {
    TestEditor editor;
    editor.open_canvas();
    editor->view().zoom_to(10, {});
    editor->view().pan_by(-editor->view().pan());
    set_tool(*editor, tool_named("line"));
    change_preferences([](Preferences& wanted) { wanted.snap_pixels = true; });
    editor.stage.press({40, 40}, gui::MouseButton::left);
    editor.stage.move({157, 162}, {.shift = true});
    editor.stage.release({.shift = true});
    EXPECT_EQ(shape(editor, 2), LiveShape(LineShape{{4, 4}, {16, 16}}));

    change_preferences([](Preferences& wanted) { wanted = {.snap_grid = true}; });
    editor.stage.press({720, 160}, gui::MouseButton::left);  // the grid has a line at 18
    editor.stage.move({163, 162}, {.shift = true});
    editor.stage.release({.shift = true});
    change_preferences([](Preferences& wanted) { wanted = {}; });
    EXPECT_EQ(shape(editor, 3), LiveShape(LineShape{{72, 16}, {16, 16}})) << "to the end of another line";
}

TEST(Shapes, AreDrawnByDragging) {
    TestEditor editor;
    editor.open_canvas();
    set_tool(*editor, tool_named("round-rect"));
    editor.stage.drag({100, 150}, {200, 220});
    EXPECT_EQ(shape(editor, 2), LiveShape(RectShape{{100, 150, 200, 220}, {{{16}, {16}, {16}, {16}}}}));
    EXPECT_EQ(editor.step(), "Rectangle");
    EXPECT_EQ(editor->selection(), std::vector<Id>{2});
    EXPECT_EQ(*appearance(editor.node(2)), new_object_look(*editor));

    set_tool(*editor, tool_named("star"));
    editor.stage.press({400, 400}, gui::MouseButton::left);
    editor.stage.move({450, 430}, {.alt = true, .shift = true});
    editor.stage.release({.alt = true, .shift = true});
    EXPECT_EQ(shape(editor, 3), LiveShape(StarShape{{400, 400}, 50, 22.5, 5, 0}));

    // A line needs a stroke to be seen, also where only a fill is chosen.
    set_tool(*editor, tool_named("line"));
    editor.stage.drag({30, 300}, {80, 310});
    EXPECT_EQ(*appearance(editor.node(4)), new_line_look(*editor));

    run(*editor, "vector::Undo");
    run(*editor, "vector::Undo");
    EXPECT_FALSE(find_node(editor.drawing(), 3));
    run(*editor, "vector::Redo");
    EXPECT_EQ(shape(editor, 3), LiveShape(StarShape{{400, 400}, 50, 22.5, 5, 0}));
}

TEST(Shapes, AClickAsksForTheSize) {
    TestEditor editor;
    editor.open_canvas();
    set_tool(*editor, tool_named("polygon"));
    editor.stage.press({100, 150});
    editor.stage.move({102, 150});
    editor.stage.release();
    editor.stage.click("shape-w");
    editor.stage.key("ctrl-a");
    editor.stage.type("-50");
    editor.stage.click("shape-count");
    editor.stage.key("ctrl-a");
    editor.stage.type("2");
    editor.stage.click("sheet-ok");
    EXPECT_EQ(shape(editor, 2), LiveShape(PolygonShape{{125, 200}, 25, 3, 0, 0}));
}

TEST(Shapes, GridsAreGroupsOfLines) {
    TestEditor editor;
    editor.open_canvas();
    tool_options(*editor).shapes.grid_rows = 2;
    tool_options(*editor).shapes.grid_columns = 3;
    set_tool(*editor, tool_named("grid"));
    editor.stage.drag({100, 150}, {200, 220});
    const Nodes& lines = std::get<Group>(editor.node(6).kind).children;
    ASSERT_EQ(lines.size(), 4u);
    EXPECT_EQ(lines[0]->id, 2u);
    EXPECT_EQ(editor->selection(), std::vector<Id>{6});
}

TEST(Shapes, NeedALayerThatTakesThem) {
    TestEditor editor;
    editor.open_canvas();
    edit(*editor, tr("Lock"), [](Edit& e) { find_node_mut(e.drawing(), 1)->locked = true; });
    set_tool(*editor, tool_named("shapes"));
    editor.stage.drag({100, 150}, {200, 220});
    EXPECT_EQ(editor.step(), "Lock");
    EXPECT_TRUE(editor->selection().empty());
}
