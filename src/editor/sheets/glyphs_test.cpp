#include <gtest/gtest.h>

#include "document/text/text_edit.h"
#include "editor/canvas/text_edit.h"
#include "editor/editor_testing.h"

TEST(GlyphSheet, PutsCharactersIntoTheTextThatIsTyped) {
    const CharStyle style{.family = "Inter"};
    TestEditor editor{{{.kind = TextObject{.paragraphs = {{.runs = {{"10 EUR", style}}}}}}}};
    editor.open_window();
    const auto words = [&] { return plain_text(std::get<TextObject>(editor.node(2).kind)); };

    editor->select({2});
    run(*editor, "vector::SpecialCharacters");
    EXPECT_FALSE(editor.stage.window().dialog_open()) << "a selected text has no cursor";

    edit_text(*editor, 2);
    editor->text_edit->select(3, 6);
    run(*editor, "vector::SpecialCharacters");
    editor.stage.click("glyph-set/#1");
    editor.stage.click("glyph-20ac");
    editor.stage.click("glyph-bd");
    EXPECT_EQ(words(), "10 €½");
    EXPECT_TRUE(editor.stage.window().dialog_open());

    editor.stage.click("glyph-set/#3");
    editor.stage.click("glyph-21");
    editor.stage.wheel("glyph-grid", {0, 1e5});
    editor.stage.click("glyph-f6c3");
    editor.stage.click("glyphs-done");
    editor.stage.type("?");
    EXPECT_EQ(words(), "10 €½!\uf6c3?") << "the canvas has the keys again";
}
