#include "editor/commands/convert.h"

#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/effects/effects.h"
#include "editor/commands/edit.h"
#include "editor/commands/transform.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "geometry/anchors.h"

namespace {

const Appearance red{{Fill{.paint = Solid{{1, 0, 0, 1}}}}};
Node square(double x) { return {.kind = ShapeObject{RectShape{{x, 0, x + 10, 10}, {}}, red}}; }

}  // namespace

TEST(Convert, ObjectsBecomeShapesOfTheirSize) {
    const Path triangle{{Verb::move, {{0, 0}}}, {Verb::line, {{20, 0}}}, {Verb::line, {{0, 30}}}, {Verb::close, {}}};
    TestEditor editor({{.name = "leaf", .transform = {0, 1, -1, 0}, .kind = PathObject{triangle, {}, red}},
                       {.kind = ImageObject{.rect = {5, 5, 9, 9}}},
                       {.kind = Group{{square(0)}}}});
    const Node photo = editor.node(3), group = editor.node(4);
    editor->select({2, 3, 4});
    run(*editor, "vector::TurnIntoRect");
    EXPECT_EQ(std::get<ShapeObject>(editor.node(2).kind).shape, LiveShape(RectShape{{0, 0, 20, 30}, {}}));
    run(*editor, "vector::TurnIntoEllipse");
    EXPECT_EQ(editor.step(), "Turn into Ellipse");
    const Node leaf = editor.node(2);
    EXPECT_EQ(std::get<ShapeObject>(leaf.kind), (ShapeObject{EllipseShape{{0, 0, 20, 30}, {}}, red}));
    EXPECT_EQ(leaf.name, "leaf");
    EXPECT_EQ(leaf.transform, (Transform{0, 1, -1, 0}));
    EXPECT_EQ(editor.node(3), photo);
    EXPECT_EQ(editor.node(4), group);
    EXPECT_EQ(editor->selection(), (std::vector<Id>{2, 3, 4}));
}

TEST(Convert, CirclesBecomeClosedPaths) {
    TestEditor editor({{.kind = ShapeObject{EllipseShape{{0, 0, 20, 30}, {}}, red}}});
    editor->select({2});
    run(*editor, "vector::ExpandShape");
    const Path circle = std::get<PathObject>(editor.node(2).kind).path;
    EXPECT_TRUE(is_closed(circle));
    EXPECT_EQ(anchors_from_path(circle)[0].anchors.size() + 2, circle.size());
}

TEST(Convert, ObjectsBecomePicturesInTheirPlaces) {
    TestEditor editor({square(0), square(20)});
    edit(*editor, tr("Lock"), [](Edit& e) {
        find_node_mut(e.drawing(), 2)->transform = {4, 0, 0, 4, 100, 0};
        find_node_mut(e.drawing(), 2)->note = "for the printer";
        find_node_mut(e.drawing(), 3)->locked = true;
    });
    editor->select({3});
    turn_into_picture(*editor, 144);
    editor.stage.settle();
    EXPECT_EQ(editor.step(), "Lock");
    editor->select({2, 3});
    turn_into_picture(*editor, 144);
    editor.stage.settle();
    const ImageObject& picture = std::get<ImageObject>(editor.node(2).kind);
    EXPECT_EQ(picture.rect, (Rect{-1, -1, 11, 11}));
    EXPECT_EQ(picture.pixel_width, 96u);  // as sharp on the page as asked for
    EXPECT_EQ(editor.node(2).transform, (Transform{4, 0, 0, 4, 100, 0}));
    EXPECT_EQ(editor.node(2).note, "for the printer");
    EXPECT_EQ(editor.drawing().assets->size(), 1u);
    EXPECT_EQ(editor->selection(), (std::vector<Id>{2, 3}));
}

TEST(Convert, WhatChangesMeanwhileIsKept) {
    TestEditor editor({square(0)});
    editor->select({2});
    turn_into_picture(*editor, 72);
    edit(*editor, "Move", [](Edit& e) { find_node_mut(e.drawing(), 2)->transform = translation({50, 0}); });
    editor.stage.settle();
    EXPECT_EQ(editor.step(), "Turn into Picture");
    EXPECT_TRUE(std::holds_alternative<ImageObject>(editor.node(2).kind));
    EXPECT_EQ(editor.node(2).transform, translation({50, 0}));
}

TEST(Convert, StepsBackTakeBackWhatWasAskedForLast) {
    TestEditor editor({square(0), square(20)});
    const auto move = [&] { edit(*editor, "Move", [](Edit& e) { find_node_mut(e.drawing(), 2)->transform.e += 50; }); };
    editor->select({2});
    turn_into_picture(*editor, 72);
    run(*editor, "vector::Undo");
    editor.stage.settle();
    EXPECT_EQ(editor.step(), "Opened") << "the first change isn't there yet";

    move();
    turn_into_picture(*editor, 72);
    editor->select({3});
    turn_into_picture(*editor, 72);
    move();
    for (int i = 0; i != 3; ++i) run(*editor, "vector::Undo");
    editor.stage.settle();
    EXPECT_EQ(editor.step(), "Move");
    EXPECT_EQ(editor->document()->history.current, 1u);
    EXPECT_EQ(editor->document()->history.steps.size(), 3u) << "and can be done again";

    turn_into_picture(*editor, 72);
    go_to_step(*editor, 0);
    editor.stage.settle();
    EXPECT_EQ(editor->document()->history.steps.size(), 3u) << "whoever looks at an old step can return";
}

TEST(Convert, BlendsNeedTwoObjects) {
    TestEditor editor({square(0), square(40)});
    editor->select({2});
    run(*editor, "vector::MakeBlend");
    EXPECT_EQ(editor->document()->history.steps.size(), 1u);

    editor->select({2, 3});
    run(*editor, "vector::MakeBlend");
    ASSERT_EQ(editor->selection(), std::vector<Id>{4});
    EXPECT_EQ(editor.node(4).effects, std::vector<Effect>{BlendEffect()});
    run(*editor, "vector::ReleaseBlend");
    EXPECT_TRUE(editor.node(4).effects.empty());
    EXPECT_EQ(editor.step(), "Release Blend");
}

TEST(Transform, MirrorsAndTurnsInPlaceAndAgain) {
    TestEditor editor({square(0), square(30)});
    editor->select({2, 3});
    run(*editor, "vector::FlipHorizontal");
    const auto box = [&](Id id) { return *node_world_bounds(editor.drawing(), id, Extent::geometric); };
    EXPECT_EQ(box(2), (Rect{30, 0, 40, 10}));
    EXPECT_EQ(box(3), (Rect{0, 0, 10, 10}));
    run(*editor, "vector::TransformAgain");
    EXPECT_EQ(box(2), (Rect{0, 0, 10, 10}));
    EXPECT_EQ(editor.step(), "Repeat move");
    run(*editor, "vector::Rotate90");
    EXPECT_EQ(editor->selection_bounds(), (Rect{15, -15, 25, 25}));
}
