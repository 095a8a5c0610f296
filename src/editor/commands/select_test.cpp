#include "editor/commands/select.h"

#include <gtest/gtest.h>

#include "editor/edit.h"
#include "editor/editor_testing.h"

namespace {

using Ids = std::vector<Id>;

Node square(double x, Color color, double stroke = 0) {
    Appearance look;
    look.items.push_back(Fill{.paint = Solid{color}});
    if (stroke > 0) {
        Stroke line;
        line.width = stroke;
        look.items.push_back(line);
    }
    return {.kind = ShapeObject{RectShape{{x, 0, x + 10, 10}, {}}, look}};
}

}  // namespace

TEST(Select, ChoosesByPlaceAndByLooks) {
    const Color red{1, 0, 0, 1}, almost_red{0.999f, 0, 0, 1}, blue{0, 0, 1, 1};
    Node locked = square(0, red), inner = square(0, red), other = square(0, blue);
    locked.locked = true;
    inner.id = 50;
    other.id = 51;
    TestEditor editor(
        {square(0, red, 1),
         square(900, almost_red, 1.0004),
         square(20, blue, 1.0006),
         locked,
         {.kind = Group{{inner, other}}}});
    select_all(*editor);
    EXPECT_EQ(editor->selection(), (Ids{2, 3, 4, 6}));
    select_all_on_artboard(*editor);
    EXPECT_EQ(editor->selection(), (Ids{2, 4, 6}));
    select_inverse(*editor);
    EXPECT_EQ(editor->selection(), Ids{3});

    const struct {
        Id first;
        SameAttribute attribute;
        Ids expected;
    } cases[] = {
        {2, SameAttribute::fill, {2, 3}},
        {2, SameAttribute::width, {2, 3}},
        {2, SameAttribute::kind, {2, 3, 4}},
        {6, SameAttribute::fill, {6}},
        {2, SameAttribute::stroke, {2, 3, 4}},
        {6, SameAttribute::opacity, {2, 3, 4, 6}},
        {4, SameAttribute::fill, {4, 51}},
        {50, SameAttribute::fill, {2, 3, 50}},  // it lies in a group
        {50, SameAttribute::opacity, {2, 3, 4, 50, 51}},
    };
    for (const auto& c : cases) {
        editor->select({c.first});
        select_same(*editor, c.attribute);
        EXPECT_EQ(editor->selection(), c.expected);
    }
}

TEST(Select, AllOnTheArtboardThatPeopleHaveScrolledTo) {
    TestEditor editor({square(0, {}), square(5000, {})});
    editor.open_canvas();
    edit(*editor, "Artboards", [](Edit& e) {
        e.drawing().artboards = {{"1", {0, 0, 99, 99}}, {"2", {5000, 0, 5099, 99}}};
    });
    editor->view().fit({5000, 0, 5099, 99}, 48);
    select_all_on_artboard(*editor);
    EXPECT_EQ(editor->selection(), Ids{3});
}
