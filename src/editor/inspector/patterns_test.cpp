#include "editor/inspector/patterns.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/paints.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"
#include "render/region.h"

using namespace gui;

namespace {

struct PatternsSection : testing::Test {
    std::optional<TestEditor> editor;

    void open(std::vector<Node> objects, std::vector<Id> selection) {
        editor.emplace(std::move(objects));
        (*editor)->select(std::move(selection));
        editor->stage.open<Described>([this] { return col().w(304).add(inspector(**editor)); });
        (*editor)->window = &editor->stage.window();
    }
    const List<PatternDef>& patterns() const { return editor->drawing().patterns; }
    Id pattern_of(Id object) const {
        return std::get<PatternPaint>(first_visible_fill(*appearance(editor->node(object)))->paint).pattern;
    }
};

}  // namespace

TEST_F(PatternsSection, DrawsReadyPatternsOnceForEachColor) {
    open({box(0, {0, 0, 100, 50}), group(0, {box(50, {0, 0, 9, 9})})}, {2, 3});
    editor->stage.click("pattern-ready#1");
    EXPECT_EQ(editor->step(), "Pattern");
    EXPECT_EQ(patterns()[0]->name, "Dots #F2711C");
    editor->stage.click("pattern-ready#1");
    ASSERT_EQ(patterns().size(), 1u);
    EXPECT_EQ(pattern_of(2), 1u);
    EXPECT_EQ(pattern_of(50), 1u) << "groups are filled as well";

    (*editor)->fill = Color{0, 0, 0, 0.5f};
    editor->stage.click("pattern-ready#1");
    EXPECT_EQ(patterns().back()->name, "Dots #00000080");
    EXPECT_EQ(pattern_of(2), 2u);
    editor->stage.click("pattern-saved#0");
    EXPECT_EQ(pattern_of(2), 1u);
}

TEST_F(PatternsSection, HasOneSizeOnThePage) {
    Node icon = group(0, {box(50, {0, 0, 10, 10})});
    icon.transform = translation({100, 0}) * scaling(8, 8);
    open({box(0, {0, 0, 80, 80}), icon}, {2, 3});
    editor->stage.click("pattern-ready#0");
    const auto plain = render_region(editor->drawing(), {0, 0, 80, 80}, 1, {});
    const auto enlarged = render_region(editor->drawing(), {100, 0, 180, 80}, 1, {});
    ASSERT_TRUE(plain && enlarged);
    EXPECT_EQ(plain->px, enlarged->px);
}

TEST_F(PatternsSection, RepeatsCopiesWithoutSeams) {
    Node moved = group(2, {box(50, {0, 0, 33.3, 17.7})});
    moved.transform = translation({200, 100});
    open({moved, box(0, {0, 0, 300, 300})}, {50});
    editor->stage.click("pattern-make");
    ASSERT_EQ(patterns().size(), 1u);
    const PatternDef& made = *patterns()[0];
    EXPECT_EQ(made.name, "Pattern 1");
    EXPECT_EQ(made.tile, (Rect{200, 100, 233.3, 117.7}));
    EXPECT_EQ(made.children[0]->transform, moved.transform);
    EXPECT_NE(made.children[0]->id, 50u);
    EXPECT_EQ(editor->node(2), moved);

    (*editor)->select({3});
    editor->stage.settle();
    editor->stage.click("pattern-saved#0");
    for (const double scale : {0.37, 1.0, 2.9}) {
        const auto picture = render_region(editor->drawing(), {10, 10, 290, 290}, scale, {});
        ASSERT_TRUE(picture);
        EXPECT_TRUE(std::ranges::all_of(picture->px, [](std::uint32_t px) { return px == 0xff000000; })) << scale;
    }
}

TEST_F(PatternsSection, LeavesWhatIsTooThin) {
    Node line = box(0, {0, 10, 100, 10});
    open({line}, {2});
    editor->stage.click("pattern-make");
    EXPECT_TRUE(patterns().empty());
    EXPECT_EQ((*editor)->document()->history.steps.size(), 1u);

    *appearance(line) = plain_stroke({});
    open({line}, {2});
    editor->stage.click("pattern-make");
    EXPECT_EQ(patterns()[0]->tile.height(), 1);
}
