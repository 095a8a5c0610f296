#include "editor/cut_texts.h"

#include <gtest/gtest.h>

#include "editor/commands/text.h"
#include "editor/editor_testing.h"

TEST(CutTexts, AreToldAndFoundOnOtherPages) {
    const auto text = [](TextFrame frame, double size) {
        return Node{.id = 50, .kind = TextObject{frame, {{{}, {{"Two words", {.family = "Inter", .size = size}}}}}}};
    };
    const AreaFrame box{{2000, 0, 2100, 20}};
    TestEditor editor({text(PointFrame{}, 10), text(box, 10), text(AreaFrame{{0, 0, 5, 5}}, 10)});
    editor.open_window();
    const auto notice = [&] {
        editor.stage.settle();
        return editor.stage.shows("toast") ? editor.stage.text("toast") : "";
    };
    const auto set_symbol = [&](double size) {
        edit(*editor, "Symbol", [&](Edit& e) {
            e.drawing().symbols = {};
            e.drawing().symbols.push_back(Symbol{.id = 1, .children = {text(box, size)}});
        });
    };
    edit(*editor, "Pages", [](Edit& e) {
        e.drawing().artboards = {{"One", {0, 0, 1000, 1000}}, {"Two", {2000, 0, 3000, 1000}}};
    });

    editor->select({2, 3, 4});
    set_font_size(*editor, 11);
    EXPECT_EQ(notice(), "") << "the last one lacked its words before";
    editor->select({2});
    run(*editor, "vector::Group");
    editor->document()->isolated_group = editor->selection().at(0);
    editor->select({2, 3, 4});
    set_font_size(*editor, 40);
    EXPECT_TRUE(notice().starts_with("Some text does not fit.")) << notice();
    editor.stage.click("toast-action");
    EXPECT_EQ(editor->selection(), std::vector<Id>{3});
    EXPECT_EQ(editor->document()->history.active_artboard, 1u);
    EXPECT_FALSE(editor->document()->isolated_group) << "else they look pale";

    set_font_size(*editor, 10);
    set_font_size(*editor, 40);
    EXPECT_NE(notice(), "");
    run(*editor, "vector::Cut");
    EXPECT_EQ(notice(), "") << "the text is gone";

    set_symbol(10);
    set_symbol(40);
    EXPECT_TRUE(notice().starts_with("Some text does not fit.")) << notice();
    EXPECT_FALSE(editor.stage.shows("toast-action")) << "it can't be selected";
    run(*editor, "vector::Undo");
    EXPECT_EQ(notice(), "");
}
