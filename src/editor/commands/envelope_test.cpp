#include "editor/commands/envelope.h"

#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/hits.h"
#include "editor/editor_testing.h"

namespace {

Node shape(LiveShape outline) { return {.kind = ShapeObject{std::move(outline), {{Fill{}}}}}; }

TEST(Envelope, BendsIntoTheTopShapeAndGivesBothBack) {
    TestEditor editor({shape(RectShape{{0, 0, 10, 10}, {}}), shape(RectShape{{10, 0, 20, 10}, {}}),
                       shape(EllipseShape{{100, 100, 200, 200}, {}})});
    editor->select({2, 3, 4});
    run(*editor, "vector::EnvelopeTop");
    EXPECT_EQ(editor.step(), "Bend into Top Shape");
    ASSERT_EQ(editor->selection().size(), 1u);
    const Id group = editor->selection()[0];
    ASSERT_EQ(editor.node(group).effects.size(), 1u);
    EXPECT_FALSE(find_node(editor.drawing(), 4));
    // It can be clicked where it shows now.
    EXPECT_EQ(editor->selection_bounds(), (Rect{100, 100, 200, 200}));
    EXPECT_EQ(editor->objects().query_point({150, 150}, 1)->owner, group);
    EXPECT_FALSE(editor->objects().query_point({5, 5}, 1));
    editor->document()->isolated_group = group;
    EXPECT_EQ(editor->objects().query_point({5, 5}, 1)->node, 2u) << "inside, the art lies as it was drawn";
    editor->document()->isolated_group.reset();

    run(*editor, "vector::EnvelopeRelease");
    EXPECT_TRUE(editor.node(group).effects.empty());
    ASSERT_EQ(editor->selection().size(), 2u);
    const auto box = node_world_bounds(editor.drawing(), editor->selection()[1], Extent::geometric);
    EXPECT_NEAR(box->x0, 100, 0.01);
    EXPECT_NEAR(box->y1, 200, 0.01);
}

TEST(Envelope, BendsSymbols) {
    TestEditor editor({shape(RectShape{{0, 0, 10, 10}, {}}), shape(EllipseShape{{100, 100, 200, 200}, {}})});
    editor->select({2});
    run(*editor, "vector::NewSymbol");
    editor->select({editor->selection()[0], 3});
    run(*editor, "vector::EnvelopeTop");
    EXPECT_EQ(editor.step(), "Bend into Top Shape");
    EXPECT_EQ(editor->selection_bounds(), (Rect{100, 100, 200, 200}));
}

TEST(Envelope, WhatCannotServeChangesNothing) {
    TestEditor editor(
        {shape(RectShape{{0, 0, 10, 10}, {}}),
         shape(LineShape{{0, 0}, {50, 50}}),
         {.kind = TextObject()},
         {.kind = ImageObject{EmbeddedSource(), {0, 0, 10, 10}}},
         shape(RectShape{{0, 0, 10, 10}, {}})});
    for (const auto& selected : std::vector<std::vector<Id>>{{2}, {2, 3}, {4, 6}, {2, 5, 6}}) {
        editor->select(selected);
        run(*editor, "vector::EnvelopeTop");
        EXPECT_EQ(editor->document()->history.steps.size(), 1u);
    }
}

}  // namespace
