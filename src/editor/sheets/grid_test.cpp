#include <gmock/gmock.h>

#include "document/paints.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"

namespace {

struct GridSheetTest : testing::Test {
    static Node square(double x, Appearance look = {}) {
        return {.kind = ShapeObject{RectShape{{x, 0, x + 100, 50}, {}}, std::move(look)}};
    }
    void split(TestEditor& editor, std::initializer_list<std::pair<const char*, const char*>> typed) {
        editor.stage.open<gui::Described>([] { return gui::col(); });
        editor->window = &editor.stage.window();
        run(*editor, "vector::SplitIntoGrid");
        for (const auto& [field, text] : typed) {
            editor.stage.click(field);
            editor.stage.key("ctrl-a");
            editor.stage.type(text);
            editor.stage.key("tab");
        }
        editor.stage.click("grid-split-guides");
        editor.stage.click("sheet-ok");
    }
    static Rect cell(const TestEditor& editor, std::size_t index) {
        const auto& shape = std::get<ShapeObject>(editor.node(editor->selection()[index]).kind).shape;
        return std::get<RectShape>(shape).rect;
    }
};

}  // namespace

TEST_F(GridSheetTest, CellsTakeThePlaceOfWhatCanBeSplit) {
    const Appearance red = plain_fill({1, 0, 0, 1});
    Node locked = square(300, red);
    locked.locked = true;
    TestEditor editor(
        {square(0, red),
         square(200),
         locked,
         {.kind = Group{{square(400)}}},
         {.kind = ImageObject{.rect = {0, 0, 9, 9}}}});
    editor->select({2, 3, 4, 5, 6});
    split(editor, {{"grid-split-columns", "3"}, {"grid-split-gx", "10"}, {"grid-split-gy", "5"}});

    ASSERT_EQ(editor->selection().size(), 12u);
    EXPECT_EQ(cell(editor, 0), (Rect{0, 0, 80 / 3., 22.5}));
    EXPECT_NEAR(cell(editor, 5).x0, 220 / 3., 1e-9);
    EXPECT_EQ(cell(editor, 5).y0, 27.5);
    EXPECT_EQ(*appearance(editor.node(editor->selection()[5])), red);
    EXPECT_FALSE(find_node(editor.drawing(), 2));
    for (const Id id : {4, 5, 6}) EXPECT_TRUE(find_node(editor.drawing(), id)) << "cells would show nothing of it";
    EXPECT_EQ(editor->document()->history.state().settings->guides.size(), 6u + 6u + 4u) << "each line once";

    run(*editor, "vector::Undo");
    EXPECT_TRUE(find_node(editor.drawing(), 2));
    EXPECT_TRUE(editor->document()->history.state().settings->guides.empty());
}

TEST_F(GridSheetTest, NothingIsLostWhereCellsHaveNoRoom) {
    TestEditor editor({square(0)});
    editor->select({2});
    split(editor, {{"grid-split-gx", "100"}});
    EXPECT_EQ(editor->document()->history.steps.size(), 1u);
}

TEST_F(GridSheetTest, CellsLookLikeTheShape) {
    Node pale = square(0);
    pale.opacity = 0.5f;
    Node shaded = square(200);
    shaded.effects = {ShadowEffect()};
    shaded.mask = OpacityMask{square(0)};
    TestEditor editor({pale, shaded, square(0)});
    editor->select({2, 3});
    split(editor, {});
    const std::vector<Id> made = editor->selection();
    ASSERT_EQ(made.size(), 5u) << "four cells, and a group that casts one shadow";
    EXPECT_EQ(editor.node(made[3]).opacity, 0.5f);
    EXPECT_EQ(editor.node(made[4]).effects, shaded.effects);
    EXPECT_EQ(editor.node(made[4]).mask, shaded.mask);
    EXPECT_EQ(children(editor.node(made[4]))->size(), 4u);
    EXPECT_EQ(children(*editor.drawing().layers[0])->back()->id, 4u) << "what lay on top still does";
}

TEST_F(GridSheetTest, FadesStayInTheirPlaces) {
    const Gradient fade{.start = {0, 0}, .end = {100, 0}};
    Node moved = square(0, {{Fill{fade}}});
    moved.transform = translation({30, 0});
    TestEditor editor({moved});
    editor->select({2});
    split(editor, {});
    const Fill& fill = *first_visible_fill(*appearance(editor.node(editor->selection()[3])));
    EXPECT_EQ(std::get<Gradient>(fill.paint).transform, translation({30, 0}));
}
