#include <gmock/gmock.h>

#include "editor/edit.h"
#include "editor/editor_testing.h"

using testing::ElementsAre;

TEST(Guides, AreMadeFromObjectsAndBecomeLines) {
    const auto line = [](Point from, Point to) {
        return Node{.kind = PathObject{{move_to(from), line_to(to)}, {}, {}}};
    };
    Node locked = line({0, 5}, {9, 5});
    locked.locked = true;
    TestEditor editor({{.kind = ShapeObject{RectShape{{10, 20, 110, 70}, {}}, {}}}, line({30, 0}, {30, 200}), locked});
    const auto guides = [&] { return editor->document()->history.state().settings->guides; };
    constexpr auto across = GuideAxis::horizontal, down = GuideAxis::vertical;

    editor->select({2, 3, 4});
    run(*editor, "vector::MakeGuides");
    EXPECT_THAT(guides(),
                ElementsAre(Guide{down, 10}, Guide{down, 110}, Guide{across, 20}, Guide{across, 70}, Guide{down, 30}));
    EXPECT_FALSE(find_node(editor.drawing(), 2));
    EXPECT_TRUE(find_node(editor.drawing(), 4));

    edit(*editor, tr("Lock"), [](Edit& e) { find_node_mut(e.drawing(), 1)->locked = true; });
    run(*editor, "vector::ReleaseGuides");
    EXPECT_EQ(guides().size(), 5u) << "no layer takes the lines";
    run(*editor, "vector::Undo");
    run(*editor, "vector::ReleaseGuides");
    EXPECT_THAT(guides(), ElementsAre());
    ASSERT_THAT(editor->selection(), ElementsAre(5, 6, 7, 8, 9));
    EXPECT_EQ(std::get<PathObject>(editor.node(editor->selection()[0]).kind).path,
              (Path{move_to({10, 0}), line_to({10, 792})}));
}
