// Every language has room for its words.
#include <gmock/gmock.h>

#include <functional>

#include "editor/commands/colors.h"
#include "editor/commands/layers.h"
#include "editor/controls/sheet.h"
#include "editor/editor_testing.h"
#include "editor/inspector/stroke.h"
#include "editor/menus.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "editor/window/hints.h"
#include "editor/window/window.h"

TEST(Languages, NoTextIsCut) {
    TestEditor editor{
        {{.kind = ShapeObject{}},
         {.kind = Group{}},
         {.kind = TextObject{}},
         {.kind = TextObject{AreaFrame{}, {{{}, {{"words"}}}}}},
         {.kind = TextObject{OnPathFrame{}}},
         {.kind = ImageObject{LinkedSource{"sun.png", {}}}}}};
    gui::Stage& stage = editor.stage;
    use_actions(editor.entity);
    use_menus(editor.entity);
    editor.open_window();
    editor->select({2});
    choose_fill(*editor, {1, 0, 0, 1});
    choose_stroke(*editor, {0, 0, 0, 1});
    set_dashed(*editor, true);
    set_arrow_ends(*editor, ArrowEnds::end);
    add_layer(*editor);

    std::vector<std::pair<std::string, std::function<void()>>> sights{
        {"nothing selected", [&] { editor->select({}); }},
        {"a shape", [&] { editor->select({2}); }},
        {"a group", [&] { editor->select({3}); }},
        {"a text", [&] { editor->select({4}); }},
        {"a text in a box", [&] { editor->select({5}); }},
        {"a text along a path", [&] { editor->select({6}); }},
        {"several objects",
         [&] {
             editor->select({2, 4});
         }},
        {"layers", [&] { editor->side_tab = SideTab::layers; }},
        {"artboards", [&] { editor->side_tab = SideTab::artboards; }},
        {"history", [&] { editor->side_tab = SideTab::history; }},
        {"merging layers", [&] { run(*editor, "vector::MergeLayers"); }},
        {"document setup", [&] { run(*editor, "vector::DocumentSetup"); }},
        {"a new document", [&] { run(*editor, "vector::NewDocument"); }},
        {"exporting", [&] { run(*editor, "vector::Export"); }},
        {"growing outlines", [&] { editor->select({2}), run(*editor, "vector::OffsetPath"); }},
        {"smoothing lines", [&] { editor->select({2}), run(*editor, "vector::Simplify"); }},
        {"splitting into a grid", [&] { editor->select({2}), run(*editor, "vector::SplitIntoGrid"); }},
        {"converting to shapes", [&] { editor->select({2}), run(*editor, "vector::ConvertToShape"); }},
        {"turning into a picture", [&] { editor->select({2}), run(*editor, "vector::RasterizeOptions"); }},
        {"linked pictures", [&] { run(*editor, "vector::ShowLinks"), stage.settle(); }},
        {"the templates", [&] { run(*editor, "vector::NewFromTemplate"); }},
        {"a code", [&] { run(*editor, "vector::InsertCode"); }},
    };
    for (const Tool tool : all_tools())
        if (!tool->button)
            sights.emplace_back(tool->name.english, [&, tool] { editor->select({}), set_tool(*editor, tool); });

    for (int language = 0; language <= static_cast<int>(Language::ro); ++language)
        for (const bool advanced : {false, true}) {
            use_preferences({.language = static_cast<Language>(language), .advanced = advanced});
            for (const auto& [name, look] : sights) {
                look();
                std::vector<std::string> cut = stage.cut_texts();
                std::erase(cut, std::string(hint(*editor).text()));  // gives way to everything else
                EXPECT_THAT(cut, testing::IsEmpty()) << name << " in language " << language;
                if (stage.window().dialog_open()) close_sheet(*editor);
                set_tool(*editor, tool_named("select"));
                editor->side_tab = SideTab::design;
            }
        }
    use_preferences({});
}
