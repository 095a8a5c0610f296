#include "editor/commands/mask.h"

#include <gtest/gtest.h>

#include "document/area.h"
#include "document/drawing_testing.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"

TEST(Mask, TheTopObjectMasksTheOthersAndComesBack) {
    TestEditor editor({box(0, {0, 0, 10, 10}), box(0, {20, 0, 30, 10}), box(0, {0, 0, 30, 5})});
    edit(*editor, tr("Move"), [](Edit& e) {
        for (Node* node : edit_nodes(e.drawing(), std::vector<Id>{2, 4})) node->transform = translation({100, 0});
    });
    editor->select({2, 4});
    edit(*editor, "Change", make_mask);
    EXPECT_EQ(editor->selection(), std::vector<Id>{2});
    EXPECT_FALSE(find_node(editor.drawing(), 4));
    ASSERT_TRUE(editor.node(2).mask);
    EXPECT_EQ(editor.node(2).mask->node->transform, Transform());  // it moves with its object

    edit(*editor, "Change", [](Edit& e) { set_mask_flag(e, &OpacityMask::invert, true); });
    EXPECT_TRUE(editor.node(2).mask->invert);
    edit(*editor, "Change", release_mask);
    ASSERT_EQ(editor->selection().size(), 2u);
    EXPECT_EQ(editor.node(editor->selection()[1]).transform, translation({100, 0}));
    EXPECT_EQ(children(*editor.drawing().layers[0])->size(), 3u);

    // Several objects become one before they are masked.
    editor->select({2, 3, editor->selection()[1]});
    edit(*editor, "Change", make_mask);
    EXPECT_TRUE(std::holds_alternative<Group>(editor.node(editor->selection().at(0)).kind));

    editor->select({editor->selection()[0]});
    const std::size_t steps = editor->document()->history.steps.size();
    edit(*editor, "Change", make_mask);
    EXPECT_EQ(editor->document()->history.steps.size(), steps);
}

TEST(Mask, ShadowsFallToTheSameSideOnFlippedObjects) {
    Node flipped = box(0, {0, 0, 10, 10}), top = box(0, {0, 0, 30, 5});
    flipped.transform = {-1, 0, 0, 1, 10, 0};
    top.effects = {ShadowEffect{.x = 5, .y = 3}};
    TestEditor editor({flipped, top});
    editor->select({2, 3});
    edit(*editor, "Change", make_mask);
    EXPECT_EQ(editor.node(2).mask->node->effects, (std::vector<Effect>{ShadowEffect{.x = -5, .y = 3}}));
    edit(*editor, "Change", release_mask);
    EXPECT_EQ(editor.node(editor->selection().at(1)).effects, top.effects);
}

TEST(Mask, AShapeShowsThePictureThatLiesOnIt) {
    const Node picture{.kind = ImageObject{}};
    const Node masked{.kind = ClipGroup{box(0, {0, 0, 9, 9}), Nodes{picture}}};
    for (const Node& top : {picture, masked}) {
        TestEditor editor({box(0, {0, 0, 30, 30}), top});
        editor->select({2, 3});
        run(*editor, "vector::MakeClip");
        EXPECT_EQ(std::get<ClipGroup>(editor.node(editor->selection().at(0)).kind).clip->id, 2);
    }
}

TEST(Mask, SymbolsInAGroupShowWhatIsBelow) {
    TestEditor editor({box(0, {0, 0, 30, 30}), Node{.kind = Group{{Node{.kind = Instance{1}}}}}});
    edit(*editor, "", [](Edit& e) {
        e.drawing().symbols.push_back(Symbol{.id = 1, .children = {box(0, {0, 0, 9, 9})}});
    });
    editor->select({2, 3});
    run(*editor, "vector::MakeClip");
    const Node& clip = *std::get<ClipGroup>(editor.node(editor->selection().at(0)).kind).clip;
    EXPECT_EQ(clip.id, 3);
    EXPECT_TRUE(clip_outline(clip));
}

TEST(Mask, ObjectsWithoutSizeLoseNothing) {
    TestEditor editor({box(0, {0, 0, 10, 10}), box(0, {0, 0, 30, 5})});
    edit(*editor, tr("Scale"), [](Edit& e) { find_node_mut(e.drawing(), 2)->transform = scaling(0, 0); });
    editor->select({2, 3});
    EXPECT_FALSE(edit(*editor, "Change", make_mask));
    EXPECT_TRUE(find_node(editor.drawing(), 3));
}
