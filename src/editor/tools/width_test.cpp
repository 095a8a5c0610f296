#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/paints.h"
#include "editor/editor_testing.h"
#include "editor/tool.h"
#include "geometry/path_bounds.h"
#include "geometry/stroke_outline.h"

namespace {

using Widths = std::vector<std::array<double, 2>>;

Appearance drawn(double width, StrokeAlign align = StrokeAlign::center) {
    Stroke stroke;
    stroke.width = width;
    stroke.align = align;
    return {{stroke}};
}
// 200 points long, from 200,200 to the right.
Node line(Appearance look) {
    return {.kind = PathObject{{move_to({200, 200}), line_to({400, 200})}, FillRule::non_zero, std::move(look)}};
}

struct Canvas : TestEditor {
    explicit Canvas(Node object) : TestEditor({std::move(object)}) {
        open_canvas();
        set_tool(**this, tool_named("width"));
        stage.settle();
    }
    void drag(Point from, std::initializer_list<Point> way) {
        stage.press(from);
        for (const Point to : way) stage.move(to);
        stage.release();
        stage.advance(1000);
    }
    Widths widths() const {
        const auto& profile = first_visible_stroke(*appearance(node(2)))->profile;
        return profile ? profile->points : Widths();
    }
    std::size_t steps() const { return entity->document()->history.current; }
};

}  // namespace

TEST(WidthTool, MakesLinesAsWideAsThePointerIsAway) {
    Appearance look = drawn(9);
    std::get<Stroke>(look.items[0]).visible = false;
    look.items.push_back(drawn(2).items[0]);
    Canvas editor(line(look));
    editor.drag({300, 200}, {});
    EXPECT_EQ(editor.steps(), 0u) << "a click";

    editor.drag({300, 200}, {{300, 240}, {300, 203}});
    EXPECT_EQ(editor.step(), "Line thickness tool");
    EXPECT_EQ(editor.widths(), (Widths{{0, 1}, {0.5, 3}, {1, 1}}));
    editor.drag({302, 200}, {{302, 200}, {302, 290}});
    editor.drag({202, 200}, {{202, 240}, {202, 200}});
    editor.drag({350, 198}, {{380, 201}});
    EXPECT_EQ(editor.widths(), (Widths{{0, 0}, {0.5, 10}, {0.75, 1}, {1, 1}}));
    EXPECT_FALSE(std::get<Stroke>(appearance(editor.node(2))->items[0]).profile) << "a hidden one";

    for (int i = 0; i != 4; ++i) run(*editor, "vector::Undo");
    EXPECT_EQ(editor.widths(), Widths());
}

TEST(WidthTool, HoldsNoMoreThanItsPlaces) {
    Appearance look = drawn(2);
    WidthProfile& profile = std::get<Stroke>(look.items[0]).profile.emplace();
    for (int i = 0; i != 64; ++i) profile.points.push_back({0.5 + i / 126.0, 1});
    Canvas editor(line(look));
    editor.drag({220, 200}, {{220, 204}});
    EXPECT_EQ(editor.widths().size(), 64u);
    EXPECT_EQ(editor.widths()[0], (std::array{0.1, 4.0}));
    EXPECT_EQ(editor.widths()[1], (std::array{0.5, 1.0}));
}

// Whatever the line is like, its edge comes to lie under the pointer.
TEST(WidthTool, EdgeFollowsThePointer) {
    const auto square = [](Appearance look) {
        return Node{.kind = ShapeObject{RectShape{{200, 200, 300, 300}, {}}, std::move(look)}};
    };
    Node stretched = line(drawn(4));
    stretched.transform = translation({-100, -500}) * scaling(2, 4);
    Node two_lines = line(drawn(4));
    Path& path = std::get<PathObject>(two_lines.kind).path;
    path.insert(path.end(), {move_to({200, 300}), line_to({300, 300})});
    const struct {
        const char* name;
        Node object;
        Point press, to;
    } cases[] = {
        {"stretched", stretched, {450, 300}, {450, 330}},
        {"outside of its path", square(drawn(6, StrokeAlign::outside)), {250, 200}, {250, 180}},
        {"inside", square(drawn(6, StrokeAlign::inside)), {250, 200}, {250, 220}},
        {"the second part of a path", two_lines, {275, 300}, {275, 320}},
    };
    for (const auto& c : cases) {
        Canvas editor(c.object);
        editor.drag(c.press, {c.to});
        const Node& node = editor.node(2);
        const auto shape = node_local_path(node);
        const Path band = transformed(
            node.transform, outline_stroke(shape->path, shape->rule, *first_visible_stroke(*appearance(node))));
        const Point little = (c.to - c.press) / 20;
        EXPECT_TRUE(contains(band, FillRule::non_zero, c.to - little)) << c.name;
        EXPECT_FALSE(contains(band, FillRule::non_zero, c.to + little)) << c.name;
    }
}

TEST(WidthTool, ClosedLinesEndAsTheyBegin) {
    Canvas editor({.kind = ShapeObject{RectShape{{200, 200, 300, 300}, {}}, drawn(4)}});
    editor.drag({200, 203}, {{180, 203}});
    EXPECT_EQ(editor.widths(), (Widths{{0, 10}, {0.5, 1}, {1, 10}}));
    editor.drag({203, 200}, {{203, 196}});
    EXPECT_EQ(editor.widths(), (Widths{{0, 2}, {0.5, 1}, {1, 2}}));
}

TEST(WidthTool, TakesHoldOfLinesAlone) {
    const auto steps_after_drag = [](Appearance look, Point from) {
        Canvas editor({.kind = ShapeObject{RectShape{{200, 200, 300, 300}, {}}, std::move(look)}});
        editor.drag(from, {{250, 180}});
        return editor.steps();
    };
    Appearance framed = plain_fill({1, 0, 0, 1});
    EXPECT_EQ(steps_after_drag(framed, {250, 200}), 0u);
    framed.items.push_back(drawn(20).items[0]);
    EXPECT_EQ(steps_after_drag(framed, {250, 250}), 0u) << "in the middle of its area";
    EXPECT_EQ(steps_after_drag(framed, {250, 209}), 1u) << "on the line's edge";
}
