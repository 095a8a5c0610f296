#include "editor/sheets/setup.h"

#include <gtest/gtest.h>

#include "editor/editor_testing.h"
#include "gui/test/described.h"

TEST(DocumentSetup, ChangesAllSettingsInOneStep) {
    TestEditor editor;
    editor.stage.open<gui::Described>([] { return gui::col(); });
    editor->window = &editor.stage.window();
    const auto type = [&](const char* field, const char* text) {
        editor.stage.click(field);
        editor.stage.key("ctrl-a");
        editor.stage.type(text);
        editor.stage.key("tab");
    };
    const DocumentSettings before = *editor->document()->history.state().settings;
    open_setup_sheet(*editor);
    editor.stage.click("setup-units/#2");
    EXPECT_EQ(editor.stage.text("setup-grid"), "25.4 mm") << "the same length in another unit";
    type("setup-bleed", "3");
    type("setup-safe", "-5");
    type("setup-sub", "2.5");
    editor.stage.click("sheet-ok");
    const DocumentSettings& after = *editor->document()->history.state().settings;
    EXPECT_EQ(after.units, LengthUnit::millimetres);
    EXPECT_NEAR(after.bleed, 8.503937007874017, 1e-9);
    EXPECT_EQ(after.safe, 0);
    EXPECT_EQ(after.subdivisions, 3u);
    EXPECT_EQ(after.grid, 72);
    EXPECT_EQ(editor->document()->history.steps.size(), 2u);
    run(*editor, "vector::Undo");
    EXPECT_EQ(*editor->document()->history.state().settings, before);

    open_setup_sheet(*editor);
    editor.stage.click("sheet-ok");
    EXPECT_EQ(editor->document()->history.current, 0u) << "nothing was changed";
}
