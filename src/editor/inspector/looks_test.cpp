#include "editor/inspector/looks.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/paints.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"

namespace {

constexpr Color red{1, 0, 0, 1}, green{0, 1, 0, 1}, blue{0, 0, 1, 1}, white{1, 1, 1, 1};

PaintItem fill(const Color& color) { return plain_fill(color).items[0]; }
PaintItem stroke(const Color& color, double width) {
    Stroke stroke{.paint = Solid{color}};
    stroke.width = width;
    return stroke;
}
PaintItem hidden(PaintItem item) {
    std::visit([](auto& fill_or_stroke) { fill_or_stroke.visible = false; }, item);
    return item;
}

struct LooksSection : testing::Test {
    std::optional<TestEditor> editor;
    using Items = std::vector<PaintItem>;

    // The second object stands in a group.
    void open(const Items& first, const Items& second) {
        Node one = box(0, {0, 0, 100, 100}), other = one;
        other.id = 50;
        appearance(one)->items = first;
        appearance(other)->items = second;
        editor.emplace(std::vector{one, group(0, {other})});
        (*editor)->select({2, 3});
        editor->stage.open<gui::Described>([this] {
            const Editor& shown = **editor;
            const Inspected inspected{.selection = shown.selection(), .look = appearance(editor->node(2))};
            return gui::col().w(304).add(looks_section(**editor, inspected));
        });
        (*editor)->window = &editor->stage.window();
    }
    const Items& items(Id id = 2) const { return appearance(editor->node(id))->items; }
    std::size_t steps() const { return (*editor)->document()->history.steps.size(); }
};

}  // namespace

TEST_F(LooksSection, ChangesTheItemsAtOnePlaceInAllObjects) {
    open({fill(red), stroke(blue, 1.5), fill(green)}, {hidden(fill(white))});
    gui::Stage& stage = editor->stage;
    EXPECT_LT(stage.bounds("appearance-2").y0, stage.bounds("appearance-0").y0) << "the topmost comes first";

    stage.click("appearance-up-2");
    stage.click("appearance-down-0");
    EXPECT_EQ(steps(), 1u) << "there is nowhere to go";
    stage.click("appearance-up-0");
    EXPECT_EQ(items(), (Items{stroke(blue, 1.5), fill(red), fill(green)}));
    EXPECT_EQ(editor->step(), "Fills and strokes");
    stage.click("appearance-down-2");
    EXPECT_EQ(items(), (Items{stroke(blue, 1.5), fill(green), fill(red)}));

    stage.click("appearance-eye-0");
    EXPECT_EQ(items()[0], hidden(stroke(blue, 1.5)));
    EXPECT_EQ(items(50), Items{fill(white)}) << "each from its own state";
    stage.click("appearance-delete-1");
    EXPECT_EQ(items(), (Items{hidden(stroke(blue, 1.5)), fill(red)}));
    EXPECT_EQ(items(50), Items{fill(white)});
}

TEST_F(LooksSection, TheKeyboardFocusGoesWithWhatItMoves) {
    open({fill(red), fill(blue), fill(green)}, {});
    for (int back = 0; back != 5; ++back) editor->stage.key("shift-tab");  // from the last button to "Move up" of red
    for (const Items& expected :
         {Items{fill(blue), fill(red), fill(green)},
          {fill(blue), fill(green), fill(red)},
          {fill(blue), fill(green), fill(red)}}) {
        editor->stage.key("enter");
        editor->stage.settle();
        EXPECT_EQ(items(), expected);
    }
}

TEST_F(LooksSection, AddsUntilTheListIsFull) {
    open({}, Items(31, fill(red)));
    (*editor)->fill = {};
    (*editor)->stroke = blue;
    (*editor)->stroke_width = 0.5;
    editor->stage.click("appearance-add-fill");
    editor->stage.click("appearance-add-stroke");
    EXPECT_EQ(items(), (Items{fill(white), stroke(blue, 0.5)}));
    EXPECT_EQ(items(50).size(), 32u);
    EXPECT_EQ(items(50).back(), fill(white));
}

TEST_F(LooksSection, ClearsTheLookOfWhatIsSelectedItself) {
    open({stroke(red, 1), stroke(blue, 2)}, {fill(red)});
    edit(**editor, "Effects", [](Edit& e) {
        for (Node* node : e.nodes()) node->effects = {BlurEffect()};
    });
    editor->stage.click("appearance-clear");
    EXPECT_EQ(items(), Items{fill({128 / 255.f, 128 / 255.f, 128 / 255.f, 1})});
    EXPECT_TRUE(editor->node(2).effects.empty() && editor->node(3).effects.empty());
    EXPECT_EQ(items(50), Items{fill(red)});
}
