#include "editor/inspector/text.h"

#include <gmock/gmock.h>

#include "document/commands/appearance.h"
#include "document/paints.h"
#include "document/text/text_layout.h"
#include "document/text/text_styles.h"
#include "editor/canvas/text_edit.h"
#include "editor/commands/colors.h"
#include "editor/commands/edit.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/menus.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "editor/tool_options.h"
#include "geometry/path_testing.h"

namespace {

using testing::ElementsAre;

Node text(TextFrame frame, std::initializer_list<const char*> paragraphs) {
    TextObject text{.frame = std::move(frame)};
    for (const char* words : paragraphs) text.paragraphs.push_back({{}, {{words, {.family = "Inter", .size = 40}}}});
    return {.kind = std::move(text)};
}

struct TextSection : testing::Test {
    TestEditor editor{{text(PointFrame{{100, 200}}, {"one two", "three"}), text(PointFrame{{100, 400}}, {"four"}),
                       text(AreaFrame{{300, 300, 400, 340}}, {"More words than there is room for"}),
                       text(OnPathFrame{path_of("M50,500 L250,500")}, {"along"})}};

    TextSection() {
        change_preferences([](Preferences& p) { p.advanced = true; });
        use_actions(editor.entity);
        use_menus(editor.entity);
        editor.open_window();
        editor.stage.advance(500);
    }
    ~TextSection() override {
        change_preferences([](Preferences& p) { p.advanced = false; });
    }
    void select(std::vector<Id> texts) {
        editor->select(std::move(texts));
        editor.stage.wheel("inspector-scroll", {0, 400});
        editor.stage.settle();
    }
    void select_characters(std::size_t start, std::size_t end) {
        set_tool(*editor, tool_named("text"));
        edit_text(*editor, 2);
        editor->text_edit->select(start, end);
        editor.stage.settle();
    }
    void type(const char* field, const char* words) {
        editor.stage.click(field);
        editor.stage.type(words);
        editor.stage.key("enter");
        editor.stage.settle();
    }
    const TextObject& object(Id id) const { return std::get<TextObject>(editor.node(id).kind); }
    std::vector<double> sizes(Id id) const {
        std::vector<double> all;
        for (const Paragraph& paragraph : object(id).paragraphs)
            for (const TextRun& run : paragraph.runs) all.push_back(run.style.size);
        return all;
    }
};

}  // namespace

TEST_F(TextSection, ASelectedWordChangesAloneAlsoByAClickElsewhere) {
    select_characters(4, 7);
    editor.stage.click("text-size");
    editor.stage.type("72");
    editor.stage.press(editor->canvas_at + editor->view().to_screen({110, 190}));
    editor.stage.release();
    EXPECT_THAT(sizes(2), ElementsAre(40, 72, 40));
    EXPECT_EQ(editor.step(), "Text style");

    editor->text_edit->select(4, 5);
    editor.stage.settle();
    EXPECT_EQ(editor.stage.text("text-size"), "72 Size pt");
}

TEST_F(TextSection, ASelectedWordIsColoredAlone) {
    constexpr Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};
    const auto fills = [&] {
        std::vector<std::optional<Paint>> all;
        for (const TextRun& run : object(2).paragraphs[0].runs) all.push_back(run.style.fill);
        return all;
    };
    select_characters(4, 7);
    choose_fill(*editor, red);
    editor.stage.settle();
    EXPECT_THAT(fills(), ElementsAre(std::nullopt, Paint(Solid{red})));
    EXPECT_EQ(editor.stage.text("fill-code"), "FF0000");
    EXPECT_TRUE(object(2).appearance.items.empty());

    remove_fill(*editor);
    editor.stage.settle();
    EXPECT_EQ(editor.stage.text("fill-code"), "No colour");
    choose_fill_kind(*editor, FillKind::linear);
    EXPECT_TRUE(std::holds_alternative<Gradient>(*fills()[1]));

    editor->text_edit->select(4, 4);
    choose_fill(*editor, blue);
    EXPECT_THAT(fills(), ElementsAre(std::nullopt, std::nullopt)) << "a caret means all letters";
    EXPECT_EQ(object(2).appearance, plain_fill(blue));
}

TEST_F(TextSection, ACaretMeansItsParagraphAndAllCharacters) {
    select_characters(9, 9);
    editor.stage.click("text-align/#1");
    EXPECT_EQ(object(2).paragraphs[0].style.align, ParagraphAlign::left);
    EXPECT_EQ(object(2).paragraphs[1].style.align, ParagraphAlign::center);
    type("text-size", "20");
    EXPECT_THAT(sizes(2), ElementsAre(20, 20));
}

TEST_F(TextSection, ACaretAtAnExponentShowsTheSizeOfItsLine) {
    edit(*editor, "", [](Edit& e) {
        std::vector<TextRun>& runs = std::get<TextObject>(find_node_mut(e.drawing(), 2)->kind).paragraphs[0].runs;
        runs.push_back({"3", {.family = "Inter", .size = 30, .baseline_shift = 20}});
        runs.push_back({" N", {.family = "Inter", .size = 40}});
    });
    select_characters(8, 8);
    EXPECT_EQ(editor.stage.text("text-size"), "40 Size pt");
    type("text-size", "20");
    EXPECT_THAT(sizes(2), ElementsAre(20, 15, 20, 20));
    EXPECT_EQ(editor.stage.text("text-size"), "20 Size pt");
    editor->text_edit->select(7, 8);
    editor.stage.settle();
    EXPECT_EQ(editor.stage.text("text-size"), "15 Size pt");
}

TEST_F(TextSection, PointTextsStayInTheirPlaceWhenAligned) {
    edit(*editor, "", [](Edit& e) { find_node_mut(e.drawing(), 2)->transform = rotation(1); });
    select({2, 3});
    const Rect before[] = {*room_of_lines(object(2)), *room_of_lines(object(3))};
    for (const char* align : {"text-align/#1", "text-align/#2", "text-align/#0"}) {
        editor.stage.click(align);
        for (const Id id : {2, 3}) {
            EXPECT_NEAR(room_of_lines(object(id))->x0, before[id - 2].x0, 1e-6) << align;
            EXPECT_NEAR(room_of_lines(object(id))->x1, before[id - 2].x1, 1e-6) << align;
        }
    }
}

TEST_F(TextSection, NewTextsGetTheSizeThatWasChosenLast) {
    select({3});
    type("text-size", "9");
    EXPECT_EQ(tool_options(*editor).font_size, 9);
}

TEST_F(TextSection, ChangesAllSelectedTexts) {
    select({2, 3});
    type("text-hscale", "0");
    type("para-before", "-5");
    for (const Id id : {2, 3}) {
        EXPECT_EQ(object(id).paragraphs[0].runs[0].style.horizontal_scale, 0.01f);
        EXPECT_EQ(object(id).paragraphs[0].style.space_before, 0);
    }
}

TEST_F(TextSection, KnowsTheFrame) {
    select({4});
    EXPECT_TRUE(editor.stage.shows("text-overflow"));
    type("text-columns", "25");
    EXPECT_EQ(std::get<AreaFrame>(object(4).frame).columns, 20u);

    select({5});
    EXPECT_FALSE(editor.stage.shows("text-overflow"));
    type("text-path-start", "190");
    EXPECT_TRUE(editor.stage.shows("text-overflow")) << "the line is too short";
    type("text-path-start", "50");
    EXPECT_EQ(std::get<OnPathFrame>(object(5).frame).start_offset, 0.25) << "files keep a share of the length";
    EXPECT_EQ(editor.stage.text("text-path-start"), "50 pt");
}

TEST_F(TextSection, MakesStylesAndChangesAllTextsThatFollowOne) {
    const auto choose = [&](const std::string& item) {
        editor.stage.click("text-style");
        editor.stage.click("text-style/" + item);
        editor.stage.settle();
    };
    editor->select({2, 3});
    editor.stage.settle();
    choose("New paragraph style from this text");
    EXPECT_EQ(editor.stage.text("text-style"), "one two");
    EXPECT_EQ(object(3).paragraphs[0].style.named, "text-1");

    editor->select({3});
    editor.stage.settle();
    type("text-size", "60");
    choose("Update the style to match this text");
    EXPECT_THAT(sizes(2), ElementsAre(60, 60));
    EXPECT_THAT(sizes(4), ElementsAre(40));

    select_characters(4, 7);
    choose("Emphasis");
    EXPECT_THAT(sizes(2), ElementsAre(60, 12, 60));
    type("text-size", "50");
    choose("Update the style to match this text");
    EXPECT_EQ(find_text_style(*editor->shown()->text_styles, "emphasis")->chars.size, 50);
    choose("New character style from this text");
    EXPECT_EQ(editor.stage.text("text-style"), "two");
    EXPECT_THAT(sizes(2), ElementsAre(60, 50, 60));
}

TEST_F(TextSection, UpdatedStylesTakeOnlyAColorThatHasChanged) {
    constexpr Color black{0, 0, 0, 1}, white{1, 1, 1, 1}, blue{0, 0, 1, 1}, green{0, 1, 0, 1};
    const auto paint = [&](std::vector<Id> ids, const Color& color) {
        edit(*editor, "", [&](Edit& e) { set_selection_fill(e.drawing(), ids, color); });
    };
    const auto colors = [&] {
        std::vector<Color> all;
        for (const Id id : {2, 3, 4}) all.push_back(first_visible_fill(object(id).appearance)->paint.sample_color());
        return all;
    };
    const auto choose = [&](const std::string& item) {
        editor.stage.click("text-style");
        editor.stage.click("text-style/" + item);
        editor.stage.settle();
    };
    paint({2, 3}, white);
    paint({4}, black);
    select({2, 3, 4});
    choose("Heading");
    editor->select({4});
    editor.stage.settle();
    type("text-size", "50");
    choose("Update the style to match this text");
    EXPECT_THAT(sizes(3), ElementsAre(50));
    EXPECT_THAT(colors(), ElementsAre(white, white, black));
    undo(*editor);
    paint({2, 3}, green);
    editor->select({2});
    paint({2}, blue);
    editor.stage.settle();
    choose("Update the style to match this text");
    EXPECT_THAT(colors(), ElementsAre(blue, blue, black));
}

TEST_F(TextSection, LengthsAreThoseOnThePage) {
    edit(*editor, "", [](Edit& e) {
        find_node_mut(e.drawing(), 2)->transform = rotation(1) * scaling(3, 2);
        std::get<TextObject>(find_node_mut(e.drawing(), 2)->kind).paragraphs[0].runs[0].style.family = "Lost Sans";
    });
    select({2, 3});
    EXPECT_EQ(editor.stage.text("text-font"), "Lost Sans (missing)");
    EXPECT_EQ(editor.stage.text("text-size"), "80 Size pt");
    EXPECT_EQ(editor.stage.text("text-leading"), "96 Lines pt");
    type("text-size", "60");
    type("para-before", "10");
    EXPECT_THAT(sizes(2), ElementsAre(30, 30));
    EXPECT_THAT(sizes(3), ElementsAre(60));
    EXPECT_EQ(object(2).paragraphs[0].style.space_before, 5);
}
