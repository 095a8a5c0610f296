#include "editor/inspector/styles.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/paints.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"

TEST(StylesSection, GivesSavesAndRemovesLooks) {
    TestEditor editor({box(0, {0, 0, 100, 50}), group(0, {box(50, {0, 100, 10, 110})})});
    editor.stage.open<gui::Described>([&] {
        const Inspected inspected{
            .shown = editor->shown(),
            .selection = editor->selection(),
            .node = &editor.node(2),
            .look = appearance(editor.node(2))};
        return gui::col().w(304).add(styles_section(*editor, inspected));
    });
    editor->window = &editor.stage.window();
    const auto styles = [&]() -> const std::vector<GraphicStyle>& { return *editor->shown()->styles; };

    editor->select({2, 3});
    const Appearance plain = *appearance(editor.node(2));
    editor.stage.click("style-add");
    EXPECT_EQ(editor.step(), "Style");
    editor.stage.click("style#3");
    for (const Id id : {2, 50}) {
        const Color face = first_visible_fill(*appearance(editor.node(id)))->paint.sample_color();
        EXPECT_EQ(face, Editor::first_fill) << id;
        EXPECT_EQ(editor.node(id).effects, std::vector<Effect>{ShadowEffect()}) << id;
    }
    EXPECT_TRUE(editor.node(3).effects.empty()) << "the group only hands it on";
    editor.stage.click("style-add");
    ASSERT_EQ(styles().size(), 2u);
    EXPECT_EQ(styles()[0], (GraphicStyle{"Style 1", plain, {}, {}, {}}));
    EXPECT_EQ(styles()[1], (GraphicStyle{"Style 2", *appearance(editor.node(2)), {ShadowEffect()}, {}, {}}));

    editor.stage.click("style-delete#1");
    EXPECT_EQ(styles().size(), 1u);
    EXPECT_EQ(editor.node(2).effects.size(), 1u) << "the tile below was not clicked";
    editor.stage.click("style#4");
    EXPECT_EQ(*appearance(editor.node(50)), plain);
    EXPECT_TRUE(editor.node(50).effects.empty());

    // Fades reach as far across another object.
    const Gradient fade{.start = {0, 25}, .end = {50, 25}, .stops = {{0, {1, 0, 0, 1}}, {1, {0, 0, 1, 1}}}};
    edit(*editor, "Fade", [&](Edit& e) { *appearance(*find_node_mut(e.drawing(), 2)) = {{Fill{fade}}}; });
    editor->select({2});
    editor.stage.click("style-add");
    EXPECT_EQ(styles().back().made_for, (Rect{0, 0, 100, 50}));
    editor->select({3});
    editor.stage.click("style#5");
    const auto& there = std::get<Gradient>(first_visible_fill(*appearance(editor.node(50)))->paint);
    EXPECT_EQ(there.transform * fade.start, (Point{0, 105}));
    EXPECT_EQ(there.transform * fade.end, (Point{5, 105}));

    const std::size_t steps = editor->document()->history.steps.size();
    editor->select({3, 2});
    editor.stage.click("style-add");
    EXPECT_EQ(editor->document()->history.steps.size(), steps) << "a group has no look of its own";
}
