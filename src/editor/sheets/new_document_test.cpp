#include "editor/sheets/new_document.h"

#include <gtest/gtest.h>

#include "editor/actions.h"
#include "editor/controls/sheet.h"
#include "editor/editor_testing.h"
#include "editor/preferences.h"
#include "gui/test/described.h"

using namespace gui;

namespace {

struct NewDocumentTest : testing::Test {
    TestEditor editor;

    NewDocumentTest() {
        editor.stage.open<Described>([] { return col(); });
        editor->window = &editor.stage.window();
        run(*editor, "vector::NewDocument");
        editor.stage.settle();
    }
    void type(const char* field, const char* text) {
        editor.stage.click(field);
        editor.stage.type(text);
        editor.stage.key("tab");
        editor.stage.settle();
    }
    const OpenDocument& created() {
        editor.stage.click("sheet-ok");
        editor.stage.settle();
        EXPECT_EQ(editor->tabs.size(), 2u);
        return *editor->document();
    }
};

}  // namespace

TEST_F(NewDocumentTest, StartsAtOnce) {
    const OpenDocument& document = created();
    const DocumentState& state = document.history.state();
    EXPECT_EQ(document.title, "Untitled");
    EXPECT_EQ(state.settings->units, LengthUnit::pixels);
    EXPECT_EQ(state.drawing.artboards,
              (std::vector<Artboard>{{.name = "Artboard 1", .rect = {0, 0, 1000, 1000}, .background = {}}}));
}

TEST_F(NewDocumentTest, HasTheUnitOfTheSettings) {
    use_preferences({.units = LengthUnit::millimetres});
    close_sheet(*editor);
    run(*editor, "vector::NewDocument");
    editor.stage.settle();
    EXPECT_EQ(created().history.state().settings->units, LengthUnit::millimetres);
    use_preferences({});
}

TEST_F(NewDocumentTest, TakesPresetsAndTypedSizes) {
    type("new-name", "  Poster ");
    editor.stage.click("new-preset#4");
    type("new-h", "0");
    type("new-boards", "2.5");
    const OpenDocument& document = created();
    const DocumentState& state = document.history.state();
    EXPECT_EQ(document.title, "Poster");
    EXPECT_EQ(state.settings->units, LengthUnit::millimetres);
    ASSERT_EQ(state.drawing.artboards.size(), 3u);
    const double width = 595.2755905511812;
    for (std::size_t i = 0; i < 3; ++i) {
        const Rect& rect = state.drawing.artboards[i].rect;
        EXPECT_NEAR(rect.x0, double(i) * (width + 60), 1e-9);
        EXPECT_NEAR(rect.width(), width, 1e-9);
        EXPECT_EQ(rect.height(), 1);
    }
}
