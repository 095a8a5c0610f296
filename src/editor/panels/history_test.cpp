#include <gtest/gtest.h>

#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/preferences.h"
#include "editor/window/window.h"

TEST(HistoryPanel, LeadsBackAndForth) {
    TestEditor editor({{}, {}});
    use_preferences({});
    editor->side_tab = SideTab::history;
    editor.stage.open(gui::make<EditorWindow>(editor.entity));
    editor->window = &editor.stage.window();
    for (int i = 1; i <= 40; ++i) {
        editor->select({2});
        edit(*editor, Text("Step " + std::to_string(i)), [&](Edit& e) { find_node_mut(e.drawing(), 2)->note += "x"; });
    }
    editor->select({3, 2});
    const History& history = editor->document()->history;
    EXPECT_EQ(editor.stage.text("history#40"), "Step 40");

    editor.stage.wheel("history-steps#" + std::to_string(editor->document()->number), {0, 1e6});
    editor.stage.click("history#0");
    EXPECT_EQ(history.current, 0u);
    EXPECT_EQ(editor.node(2).note, "");
    EXPECT_EQ(history.steps.size(), 41u) << "later steps stay";
    editor.stage.wheel("history-steps#" + std::to_string(editor->document()->number), {0, -1e6});
    editor.stage.click("history#40");
    EXPECT_EQ(editor.node(2).note.size(), 40u);
    EXPECT_EQ(editor->selection(), (std::vector<Id>{3, 2}));
}
