#include "editor/inspector/shape.h"

#include <gtest/gtest.h>

#include <numbers>

#include "editor/actions.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"

using namespace gui;

namespace {

const LiveShape& shape(const TestEditor& editor, Id id) { return std::get<ShapeObject>(editor.node(id).kind).shape; }

}  // namespace

TEST(ShapeSection, ChangesTheNumbersOfEachKind) {
    TestEditor editor(
        {{.kind = ShapeObject{RectShape{{0, 0, 100, 50}, {}}, {}}},
         {.kind = ShapeObject{EllipseShape{{0, 0, 100, 50}, {}}, {}}},
         {.kind = ShapeObject{PolygonShape{{50, 50}, 40, 6}, {}}},
         {.kind = ShapeObject{StarShape{{50, 50}, 40, 20, 5}, {}}}});
    editor.stage.open<Described>([&] { return col().w(304).add(inspector(*editor)); });
    editor->window = &editor.stage.window();
    const auto type = [&](Id id, const char* field, const char* typed) {
        editor->select({id});
        editor.stage.settle();
        editor.stage.click(field);
        editor.stage.key("ctrl-a");
        editor.stage.type(typed);
        editor.stage.key("enter");
    };
    type(2, "shape-radius", "8");
    type(2, "shape-corner#2", "-3");
    const auto& corners = std::get<RectShape>(shape(editor, 2)).corners;
    EXPECT_EQ(corners[0].radius, 8);
    EXPECT_EQ(corners[2].radius, 0);

    type(3, "shape-pie-start", "90");
    EXPECT_EQ(std::get<EllipseShape>(shape(editor, 3)).pie, (std::array{std::numbers::pi / 2, 2 * std::numbers::pi}));
    type(3, "shape-pie-start", "0");
    type(3, "shape-pie-end", "180");
    type(3, "shape-pie-end", "360");
    EXPECT_FALSE(std::get<EllipseShape>(shape(editor, 3)).pie) << "whole again";

    type(4, "shape-sides", "4.5");
    EXPECT_EQ(std::get<PolygonShape>(shape(editor, 4)).sides, 5u);
    type(5, "shape-inner", "0");
    EXPECT_EQ(std::get<StarShape>(shape(editor, 5)).inner, 0.4);

    run(*editor, "vector::ExpandShape");
    EXPECT_TRUE(std::holds_alternative<PathObject>(editor.node(5).kind));
    EXPECT_EQ(editor.step(), "Turn into Path");
}
