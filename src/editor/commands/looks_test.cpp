#include "editor/commands/looks.h"

#include <gtest/gtest.h>

#include "document/bounds.h"
#include "editor/editor_testing.h"

namespace {

Node square(double x) { return {.kind = ShapeObject{RectShape{{x, 0, x + 10, 10}, {}}, {{Fill{}}}}}; }

TEST(Looks, EffectsAreAddedToAllThatIsSelected) {
    TestEditor editor({square(0), square(20)});
    editor->select({2, 3});
    run(*editor, "vector::ApplyLastEffect");
    EXPECT_EQ(editor->document()->history.steps.size(), 1u) << "there is none yet";
    add_effect(*editor, BlurEffect());
    editor->select({2});
    run(*editor, "vector::ApplyLastEffect");
    EXPECT_EQ(editor.node(2).effects, (std::vector<Effect>{BlurEffect(), BlurEffect()}));
    EXPECT_EQ(editor.node(3).effects, std::vector<Effect>{BlurEffect()});
    for (int i = 0; i != 20; ++i) add_effect(*editor, ShadowEffect());
    EXPECT_EQ(editor.node(2).effects.size(), most_effects);
}

TEST(Looks, OverlappingShapesBecomePaintRegions) {
    TestEditor editor({square(0), square(5)});
    editor->select({2, 3});
    run(*editor, "vector::MakeLivePaint");
    ASSERT_EQ(editor->selection().size(), 1u);
    const Node& group = editor.node(editor->selection()[0]);
    EXPECT_TRUE(is_live_paint_group(group));
    EXPECT_EQ(children(group)->size(), 3u);
}

TEST(CropMarks, StandAroundTheSelectionOrTheArtboard) {
    TestEditor editor({square(100)});
    const auto marked = [&] {
        run(*editor, "vector::TrimMarks");
        EXPECT_EQ(children(editor.node(editor->selection()[0]))->size(), 8u);
        return *node_world_bounds(editor.drawing(), editor->selection()[0], Extent::geometric);
    };
    EXPECT_EQ(marked(), (Rect{-27, -27, 639, 819}));
    editor->select({2});
    EXPECT_EQ(marked(), (Rect{73, -27, 137, 37}));
}

}  // namespace
