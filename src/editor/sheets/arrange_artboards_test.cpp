#include "editor/sheets/arrange_artboards.h"

#include <gtest/gtest.h>

#include "document/bounds.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"

TEST(ArrangeArtboards, RowsTakeTheirObjectsAlong) {
    const auto square = [](double x, double y) {
        return Node{.kind = ShapeObject{RectShape{{x, y, x + 10, y + 10}, {}}, {}}};
    };
    // On the second artboard, across the second and the third, and on none.
    TestEditor editor({square(310, 10), square(394, 0), square(900, 900)});
    edit(*editor, tr("Place"), [](Edit& e) {
        e.drawing().artboards = {{.rect = {0, 0, 100, 50}}, {.rect = {400, 80, 300, 0}}, {.rect = {400, 0, 460, 60}}};
    });
    line_up_artboards(*editor, 2, 20);
    const auto rect = [&](std::size_t i) { return editor.drawing().artboards[i].rect; };
    EXPECT_EQ(rect(0), (Rect{0, 0, 100, 50}));
    EXPECT_EQ(rect(1), (Rect{120, 0, 220, 80}));
    EXPECT_EQ(rect(2), (Rect{0, 100, 60, 160}));
    const auto corner = [&](Id id) {
        const Rect box = *node_world_bounds(editor.drawing(), id, Extent::geometric);
        return Point{box.x0, box.y0};
    };
    EXPECT_EQ(corner(2), (Point{130, 10}));
    EXPECT_EQ(corner(3), (Point{214, 0}));  // moved once
    EXPECT_EQ(corner(4), (Point{900, 900}));

    const std::size_t steps = editor->document()->history.steps.size();
    line_up_artboards(*editor, 2, 20);
    EXPECT_EQ(editor->document()->history.steps.size(), steps);
}

TEST(ArrangeArtboards, CutOutsStayOnTheirScreen) {
    TestEditor editor;
    edit(*editor, tr("Place"), [](Edit& e) {
        e.drawing().artboards = {
            {.rect = {520, 10, 530, 20}},
            {.rect = {500, 0, 600, 50}},
            {.rect = {0, 0, 100, 50}},
            {.rect = {500, 0, 600, 20}},
            {.rect = {0, 90, 100, 110}}};
    });
    line_up_artboards(*editor, 2, 20);
    const std::vector<Artboard>& artboards = editor.drawing().artboards;
    EXPECT_EQ(artboards[0].rect, (Rect{20, 10, 30, 20}));
    EXPECT_EQ(artboards[1].rect, (Rect{0, 0, 100, 50}));
    EXPECT_EQ(artboards[2].rect, (Rect{120, 0, 220, 50}));
    EXPECT_EQ(artboards[3].rect, (Rect{0, 0, 100, 20})) << "as large as the last one, but at the top of its screen";
}

TEST(ArrangeArtboards, ScreensKeepTheirObjectsWhereALongOneReachesOverThem) {
    const auto square = [](double x, double y) {
        return Node{.kind = ShapeObject{RectShape{{x, y, x + 10, y + 10}, {}}, {}}};
    };
    TestEditor editor({square(0, 70), square(0, 130)});  // on the two below the long one
    edit(*editor, tr("Place"), [](Edit& e) {
        e.drawing().artboards = {
            {.rect = {0, 0, 50, 120}},
            {.rect = {60, 0, 110, 50}},
            {.rect = {0, 60, 50, 110}},
            {.rect = {0, 115, 50, 165}}};
    });
    line_up_artboards(*editor, 4, 10);
    const auto left = [&](Id id) { return node_world_bounds(editor.drawing(), id, Extent::geometric)->x0; };
    EXPECT_EQ(left(2), 120);
    EXPECT_EQ(left(3), 180);
}

TEST(ArrangeArtboards, TheSpaceProposedHasRoomForWhatHangsOver) {
    const auto part = [](const Rect& rect) { return Node{.kind = ShapeObject{RectShape{rect, {}}, {}}}; };
    Node masked = part({200, 50, 900, 300});
    masked.mask = OpacityMask{part({300, 0, 400, 100})};
    Node thick = part({40, 40, 155, 50});
    Stroke line;
    line.width = 10;
    appearance(thick)->items = {line};
    TestEditor editor({thick, masked, part({50, 0, 650, 50})});
    edit(*editor, tr("Place"), [](Edit& e) {
        e.state.settings.edit().bleed = 5;
        e.drawing().artboards = {
            {.rect = {0, 0, 100, 100}},
            {.rect = {20, 20, 60, 60}},
            {.rect = {300, 0, 400, 100}},
            {.rect = {600, 0, 700, 100}}};
    });
    editor.open_window();
    run(*editor, "vector::ArrangeBoards");
    editor.stage.settle();
    EXPECT_EQ(editor.stage.text("arrange-spacing"), "65 px");
    line_up_artboards(*editor, 3, 65);
    EXPECT_EQ(editor.drawing().artboards[2].rect, (Rect{165, 0, 265, 100}));
    EXPECT_EQ(node_world_bounds(editor.drawing(), 3, Extent::geometric)->x0, 65) << "goes with the one that shows it";
}

TEST(ArrangeArtboards, NothingBesideThemGetsOntoOne) {
    const auto square = [](double x, double y) {
        return Node{.kind = ShapeObject{RectShape{{x, y, x + 10, y + 10}, {}}, {}}};
    };
    TestEditor editor({square(10, 20), square(50, 130)});  // where a deleted artboard was, and below it
    edit(*editor, tr("Place"), [](Edit& e) { e.drawing().artboards = {{.rect = {200, 0, 300, 100}}}; });
    line_up_artboards(*editor, 2, 20);
    EXPECT_EQ(editor.drawing().artboards[0].rect, (Rect{0, 0, 100, 100}));
    EXPECT_EQ(node_world_bounds(editor.drawing(), 2, Extent::geometric), (Rect{10, 120, 20, 130}));
    EXPECT_EQ(node_world_bounds(editor.drawing(), 3, Extent::geometric), (Rect{50, 230, 60, 240}));
}

TEST(ArrangeArtboards, TheActiveOneStaysInSight) {
    TestEditor editor;
    editor.open_canvas();
    edit(*editor, tr("Artboard"), [](Edit& e) { e.drawing().artboards[0].rect = {50'000, 0, 50'100, 50}; });
    run(*editor, "vector::FitArtboard");
    const auto is_in_sight = [&] {
        editor.stage.advance(1000);
        const Rect shown = transformed(editor->view().to_screen(), editor->document()->active_artboard());
        return overlap(shown, {0, 0, editor->view().size().x, editor->view().size().y});
    };
    line_up_artboards(*editor, 2, 20);
    EXPECT_TRUE(is_in_sight());
    run(*editor, "vector::Undo");
    EXPECT_TRUE(is_in_sight());
}

TEST(ArrangeArtboards, TellsWhatStays) {
    const Node square{.kind = ShapeObject{RectShape{{60, 60, 70, 70}, {}}, {}}};
    const Node in_the_way{.kind = ShapeObject{RectShape{{10, 10, 20, 20}, {}}, {}}};
    Node masked = square;  // only beside the artboard can it be seen
    masked.mask = OpacityMask{Node{.kind = ShapeObject{RectShape{{200, 200, 210, 210}, {}}, {}}}};
    std::get<RectShape>(std::get<ShapeObject>(masked.kind).shape).rect = {60, 60, 210, 210};
    masked.locked = true;
    TestEditor editor({square, square, square, in_the_way, masked});
    editor.open_window();
    edit(*editor, tr("Hide"), [](Edit& e) {
        e.drawing().artboards[0].rect = {50, 50, 100, 100};
        find_node_mut(e.drawing(), 2)->visible = false;
        find_node_mut(e.drawing(), 3)->locked = true;
        find_node_mut(e.drawing(), 5)->locked = true;
    });
    line_up_artboards(*editor, 2, 20);
    editor.stage.settle();
    EXPECT_EQ(editor.stage.text("toast"), "3 locked or hidden objects stayed where they were.");
}
