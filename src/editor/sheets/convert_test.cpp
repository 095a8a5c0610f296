/*
 * Works both sheets through clicks and keys in a test window and compares the node that comes out.
 * Each run of an action makes a new sheet with its default settings, while the object keeps what
 * earlier steps made of it.
 */
#include <gtest/gtest.h>

#include "document/assets.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"
#include "pictures/decode.h"

namespace {

// The ellipse is turned by a quarter, so its own width runs down the page. Sizes applied along the
// page's axes instead of the object's would come out swapped.
struct ConvertSheets : testing::Test {
    TestEditor editor{{{.transform = {0, 1, -1, 0}, .kind = ShapeObject{EllipseShape{{0, 0, 100, 40}, {}}, {}}}}};

    void SetUp() override {
        editor.stage.open<gui::Described>([] { return gui::col(); });
        editor->window = &editor.stage.window();
        editor->select({2});
    }
    // Selecting everything first makes the text replace what the field holds; tab then leaves the
    // field.
    void type(const char* field, const char* text) {
        editor.stage.click(field);
        editor.stage.key("ctrl-a");
        editor.stage.type(text);
        editor.stage.key("tab");
    }
    // std::get throws if the node is no longer a live shape, which fails the test.
    LiveShape shape() const { return std::get<ShapeObject>(editor.node(2).kind).shape; }
};

RectShape rect(const Rect& box, double radius) { return {box, {{{radius}, {radius}, {radius}, {radius}}}}; }

}  // namespace

TEST_F(ConvertSheets, ShapesGrowFromTheirMiddleOrGetAnExactSize) {
    run(*editor, "vector::ConvertToShape");
    editor.stage.click("convert-kind/#1");
    editor.stage.click("sheet-ok");
    // Untouched sizes add nothing, and the radius is 0.15 of 40.
    EXPECT_EQ(shape(), LiveShape(rect({0, 0, 100, 40}, 6)));

    run(*editor, "vector::ConvertToShape");
    type("convert-w", "20");
    type("convert-h", "-1000");
    editor.stage.click("sheet-ok");
    // The width grows by 10 on both sides. The height of 40 less 1000 stops at 0.1, around the
    // middle at 20.
    EXPECT_EQ(shape(), LiveShape(rect({-10, 19.95, 110, 20.05}, 0)));

    run(*editor, "vector::ConvertToShape");
    editor.stage.click("convert-kind/#2");
    editor.stage.click("convert-size/#1");
    type("convert-w", "10");
    type("convert-h", "20");
    editor.stage.click("sheet-ok");
    // Ten by twenty around the middle of the old box, at 50 and 20.
    EXPECT_EQ(shape(), LiveShape(EllipseShape{{45, 10, 55, 30}, {}}));
    EXPECT_EQ(editor.node(2).transform, (Transform{0, 1, -1, 0}));

    const std::size_t steps = editor->document()->history.steps.size();
    run(*editor, "vector::TurnIntoEllipse");
    EXPECT_EQ(editor->document()->history.steps.size(), steps) << "it is one already";
}

TEST_F(ConvertSheets, PicturesCanLieOnWhite) {
    run(*editor, "vector::RasterizeOptions");
    type("picture-ppi", "72");
    editor.stage.click("picture-white");
    editor.stage.click("sheet-ok");
    EXPECT_EQ(editor.step(), "Turn into Picture");
    const ImageObject& image = std::get<ImageObject>(editor.node(2).kind);
    EXPECT_EQ(image.pixel_width, 102u);
    const auto pixels = decode_image(*editor.drawing().assets->at(*shown_asset(editor.node(2)))->data);
    ASSERT_TRUE(pixels);
    // All four channels have to be 255 in each pixel, so a single clear or tinted one would fail.
    EXPECT_EQ(std::ranges::count(pixels->rgba, 255), std::ssize(pixels->rgba)) << "an ellipse without a look";
}
