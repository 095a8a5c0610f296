#include "editor/commands/text.h"

#include <gtest/gtest.h>

#include "document/text/text_edit.h"
#include "editor/canvas/text_edit.h"
#include "editor/editor_testing.h"

TEST(Text, LettersChangeCaseAcrossStyles) {
    const CharStyle plain{.family = "Inter"}, bold{.family = "Inter", .face = "Bold"};
    const TextObject text{.paragraphs = {{.runs = {{"heLLo wo", plain}, {"RLD.", bold}}}, {.runs = {{"ŉ ok", plain}}}}};
    TestEditor editor{{{.kind = text}, {.kind = Group{{Node{.id = 50, .kind = text}}}}}};
    const auto words = [&] { return plain_text(std::get<TextObject>(editor.node(2).kind)); };

    editor->select({2});
    run(*editor, "vector::CaseTitle");
    EXPECT_EQ(words(), "Hello World.\nʼN Ok");
    run(*editor, "vector::CaseSentence");
    EXPECT_EQ(words(), "Hello world.\nʼn ok");
    run(*editor, "vector::Undo");
    run(*editor, "vector::Undo");

    editor->select({3});
    run(*editor, "vector::CaseUpper");
    EXPECT_EQ(plain_text(std::get<TextObject>(editor.node(50).kind)), "HELLO WORLD.\nʼN OK") << "in a group";

    editor.open_canvas();
    edit_text(*editor, 2);
    const std::size_t second_line = words().find('\n') + 1;
    editor->text_edit->select(6, second_line + 2);
    run(*editor, "vector::CaseUpper");
    EXPECT_EQ(words(), "heLLo WORLD.\nʼN ok");
    editor->text_edit->type("-");
    EXPECT_EQ(words(), "heLLo - ok") << "the longer words are selected";
}

TEST(Text, ThatStaysInSymbolsIsTold) {
    const TextObject words{.paragraphs = {{{}, {{"Add", {.family = "Inter"}}}}}};
    TestEditor editor({{.kind = words}, {.kind = Instance{1}}});
    editor.open_window();
    edit(*editor, "Symbols", [&](Edit& e) {
        e.drawing().symbols.push_back(Symbol{.id = 1, .children = {Node{.kind = Instance{2}}}});
        e.drawing().symbols.push_back(Symbol{.id = 2, .children = {Node{.kind = words}}});
    });
    editor->select({2, 3});
    run(*editor, "vector::CreateOutlines");
    editor.stage.settle();
    EXPECT_TRUE(editor.stage.text("toast").starts_with("The words in 1 symbol stay text."));
}
