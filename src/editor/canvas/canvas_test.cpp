#include <gtest/gtest.h>

#include "editor/canvas/tiles.h"
#include "editor/editor_testing.h"

namespace {

Node square(Rect rect, Color color) { return {.kind = ShapeObject{RectShape{rect, {}}, {{Fill{Solid{color}}}}}}; }

}  // namespace

TEST(Canvas, ShowsTheDrawing) {
    TestEditor editor({square({100, 100, 300, 250}, {1, 0, 0, 1}), square({400, 300, 500, 500}, {0, 0.5f, 0.2f, 1})});
    editor.open_canvas();
    editor->select({2});
    EXPECT_TRUE(editor->tiles->complete());
}
