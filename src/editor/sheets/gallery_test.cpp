#include "editor/sheets/gallery.h"

#include <gtest/gtest.h>

#include "editor/editor_testing.h"

TEST(Gallery, OpensTheChosenTemplateInTheChosenColors) {
    TestEditor editor;
    gui::Stage& stage = editor.stage;
    editor.open_window();

    open_template_gallery(*editor);
    stage.click("tpl-category/#3");
    EXPECT_FALSE(stage.shows("tpl-logo-badge"));
    stage.click("tpl-scheme-Ocean");
    stage.click("tpl-icon-heart");
    stage.settle();
    ASSERT_EQ(editor->tabs.size(), 2U);
    EXPECT_EQ(editor->document()->title, "Untitled");
    EXPECT_EQ(editor.drawing().artboards[0].name, "Heart");
    EXPECT_EQ(std::get<Fill>(appearance(editor.node(2))->items[0]).paint.sample_color(), rgb_color(0x1c7ed6));
    EXPECT_FALSE(stage.shows("tpl-cards"));
}
