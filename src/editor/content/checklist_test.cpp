#include "editor/content/checklist.h"

#include <gtest/gtest.h>

#include "editor/canvas/text_edit.h"
#include "editor/content/tasks.h"
#include "editor/editor_testing.h"
#include "editor/files/documents.h"
#include "editor/labels.h"
#include "editor/preferences.h"
#include "editor/tool.h"

namespace {

struct TaskTest : testing::Test {
    TestEditor editor;
    gui::Stage& stage = editor.stage;

    TaskTest() {
        use_preferences({});
        use_actions(editor.entity);
        editor.open_window();
    }
    void begin(std::size_t task) {
        open_task(*editor, tasks()[task]);
        stage.advance(1000);
    }
    Point at(Point drawing) { return editor->canvas_at + editor->view().to_screen(drawing); }
    void click(Point drawing, int times = 1) {
        stage.advance(1000);
        for (; times != 0; --times) {
            stage.press(at(drawing));
            stage.release();
        }
        stage.settle();
    }
    std::string card() { return stage.shows("vector-checklist") ? stage.text("vector-checklist") : ""; }
};

// As a person does who follows the hints.
TEST_F(TaskTest, LeadsFromACircleToAnExportedLogo) {
    begin(0);
    EXPECT_EQ(editor->document()->history.state().drawing.artboards.size(), 2U);
    EXPECT_TRUE(card().starts_with("Design a logo 1 Add a shape or two Pick Shapes on the left")) << card();

    stage.drag(at({420, 340}), at({580, 500}));
    const Node& circle = editor.node(editor->selection().at(0));
    EXPECT_NE(std::get<Fill>(appearance(circle)->items[0]).paint.sample_color(), Editor::first_fill);
    EXPECT_NE(card().find("Double-click “Your name”"), std::string::npos) << card();

    click({500, 840});
    EXPECT_FALSE(stage.shows("sheet-ok"));  // no question for an exact size
    click({500, 840}, 2);
    ASSERT_TRUE(editor->text_edit);
    stage.type("Tarnvale");
    stage.key("escape");
    EXPECT_EQ(caption(editor.node(editor->selection().at(0))), "Tarnvale");
    EXPECT_NE(card().find("Zoom out"), std::string::npos) << card();  // there are two colors already

    editor->view().zoom_to(0.3, editor->view().size() / 2);
    editor->notify();
    EXPECT_NE(card().find("Click Export"), std::string::npos) << card();
    editor->document()->exported = true;
    editor->notify();
    EXPECT_TRUE(card().starts_with("All done.")) << card();
    add_new_document(*editor);
    EXPECT_EQ(editor->fill, Editor::first_fill) << "the colour for the badge stays with it";
}

TEST_F(TaskTest, NewShapesShowOnThePage) {
    const Color white{1, 1, 1, 1}, green{0, 1, 0, 1};
    for (const Color& chosen : {white, green}) {
        editor->fill = chosen;
        begin(5);
        EXPECT_EQ(editor->fill == chosen, chosen == green);
        add_new_document(*editor);
        EXPECT_EQ(editor->fill, chosen);
    }
}

TEST_F(TaskTest, LeadsFromLettersToShapesInTwoColors) {
    begin(4);
    click({500, 380}, 2);
    stage.type("Tarnvale");
    EXPECT_NE(card().find("Select it and choose Turn Text into Shapes"), std::string::npos) << card();
    run(*editor, "vector::CreateOutlines");
    stage.settle();
    EXPECT_NE(card().find("Shapes are on the left"), std::string::npos) << card();

    run(*editor, "vector::ToolEllipse");
    stage.drag(at({420, 640}), at({580, 800}));
    EXPECT_NE(card().find("Click Export"), std::string::npos) << card();
}

TEST_F(TaskTest, HasRoomForItsStepsInEveryLanguage) {
    for (std::size_t language = 0; language < names(Language()).size(); ++language) {
        use_preferences({.language = static_cast<Language>(language)});
        for (std::size_t task = 0; task < tasks().size(); ++task) {
            begin(task);
            const std::string title(tasks()[task].title);
            EXPECT_TRUE(card().starts_with(title)) << card();
            for (const std::string& cut : stage.cut_texts())
                EXPECT_EQ(card().find(cut), std::string::npos) << title << ": " << cut;
        }
    }
    use_preferences({});
}

TEST_F(TaskTest, ClosesItsCardUntilTheNextOne) {
    begin(1);
    for (const char* key : {"f6", "shift-tab", "tab", "shift-tab"}) stage.key(key);
    EXPECT_TRUE(editor->panels_visible) << "Tab means the next button, and not what it does on the canvas";
    stage.key("enter");
    EXPECT_EQ(card(), "");
    begin(2);
    EXPECT_TRUE(card().starts_with("Make a social post"));

    Preferences without;
    without.show_guides = false;
    use_preferences(without);
    begin(3);
    EXPECT_EQ(card(), "");
}

}  // namespace
