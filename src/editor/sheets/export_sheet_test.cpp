/*
 * Works the export sheet in a test window and checks what it shows and which files it writes. The
 * fixture opens the sheet straight away, and the sheet reads the artboard when it is made, so
 * tests that change the drawing close it with escape and run the action again. The chooser is
 * deferred until the sheet has gone, which is why the stage settles between the click on the
 * button and the choice of a place.
 */
#include "editor/sheets/export_sheet.h"

#include <gtest/gtest.h>

#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "editor/actions.h"
#include "editor/commands/artboards.h"
#include "editor/content/tasks.h"
#include "editor/editor_testing.h"
#include "pictures/decode.h"

namespace {

struct ExportSheetTest : testing::Test {
    TemporaryFolder folder;
    TestEditor editor;
    // Refers into editor, so it has to be declared after it.
    gui::Stage& stage = editor.stage;

    ExportSheetTest() {
        editor.open_window();
        run(*editor, "vector::Export");
        stage.settle();
    }
    std::size_t files() const {
        return std::distance(std::filesystem::directory_iterator(folder.path), std::filesystem::directory_iterator());
    }
};

}  // namespace

TEST_F(ExportSheetTest, OffersWhatTheFormatCanDo) {
    EXPECT_TRUE(stage.shows("export-transparent") && stage.shows("export-scale") && stage.shows("export-also-SVG"));
    // PNG is the format chosen at the start, so it isn't offered as a further one.
    EXPECT_FALSE(stage.shows("export-also-PNG") || stage.shows("export-marks") || stage.shows("export-editable"));
    const Rect button = stage.bounds("sheet-ok");
    stage.click("export-kind/#5");
    stage.settle();
    EXPECT_TRUE(stage.shows("export-marks") && stage.shows("export-editable") && stage.shows("export-also-PNG"));
    EXPECT_FALSE(stage.shows("export-scale"));
    EXPECT_EQ(stage.bounds("sheet-ok"), button) << "nothing moves away from the pointer";
    // The note about editing disappears with this click but keeps its room.
    stage.click("export-editable");
    EXPECT_EQ(stage.bounds("sheet-ok"), button);
}

TEST_F(ExportSheetTest, TellsHowManyPixelsComeOut) {
    stage.key("escape");
    // A card of 85 by 55 mm in points, about 240.9 by 155.9, which gives 241 by 156 pixels at 1×.
    edit(*editor, "", [](Edit& e) { e.drawing().artboards[0].rect = {0, 0, 85 * 72 / 25.4, 55 * 72 / 25.4}; });
    run(*editor, "vector::Export");
    stage.settle();
    EXPECT_EQ(stage.text("export-pixels"), "241 × 156 px");
    // The numbers in the ids count from 0, so this is 4×, and the scope clicked below is all
    // artboards.
    stage.click("export-scale/#3");
    EXPECT_EQ(stage.text("export-pixels"), "964 × 624 px");
    stage.click("export-scope/#1");
    EXPECT_FALSE(stage.shows("export-pixels"));
}

TEST_F(ExportSheetTest, MeansTheArtboardThatPeopleHaveScrolledTo) {
    stage.key("escape");
    edit(*editor, "", [](Edit& e) {
        e.drawing().artboards = {{"1", {0, 0, 100, 100}, {}}, {"2", {5000, 0, 5100, 100}, {}}};
    });
    // The artboards lie far apart, so fitting the view to the second leaves the first out of
    // sight.
    editor->view().fit({5000, 0, 5100, 100}, 48);
    run(*editor, "vector::Export");
    EXPECT_EQ(editor->document()->history.active_artboard, 1u);

    stage.key("escape");
    // Nothing settles before the sheet is opened, so the artboard being moved to has to count
    // already, not the one still in view.
    show_artboard(*editor, 0);
    run(*editor, "vector::Export");
    EXPECT_EQ(editor->document()->history.active_artboard, 0u) << "it is on its way into the view";
}

TEST_F(ExportSheetTest, SeveralFormatsGoIntoAFolder) {
    stage.click("export-also-SVG");
    stage.settle();
    stage.click("sheet-ok");
    stage.settle();
    stage.choose({folder.path});
    stage.settle();
    // One PNG and one SVG, as there is one artboard.
    EXPECT_EQ(files(), 2u);
}

// The sheet's wish to keep files editable is on from the start in both cases. Beside PNG it must
// have no effect on the SVG, because no check box shows it; beside PDF it must.
TEST_F(ExportSheetTest, FurtherFormatsAreEditableOnlyWhereThatIsShown) {
    const struct {
        const char* name;
        const char* format;
        bool editable;
    } cases[] = {
        {"PNG has no such choice", "export-kind/#1", false},
        {"PDF has", "export-kind/#5", true},
    };
    for (const auto& c : cases) {
        // A folder for each case, so the SVG of the one before can't be found by mistake.
        const TemporaryFolder own;
        for (const char* id : {c.format, "export-also-SVG", "sheet-ok"}) {
            stage.click(id);
            stage.settle();
        }
        stage.choose({own.path});
        stage.settle();
        std::string svg;
        for (const auto& file : std::filesystem::directory_iterator(own.path))
            if (file.path().extension() == ".svg") svg = *read_file(file.path());
        ASSERT_FALSE(svg.empty()) << c.name;
        EXPECT_EQ(svg.contains("<metadata"), c.editable) << c.name;
        // The click on the button has closed the sheet, so the next case needs a new one.
        run(*editor, "vector::Export");
        stage.settle();
    }
}

TEST_F(ExportSheetTest, PagesOfTheStartScreenKeepTheirPaper) {
    for (const std::string_view id : {"social", "logo"}) {
        stage.key("escape");
        open_task(*editor, *std::ranges::find(tasks(), id, &Task::id));
        run(*editor, "vector::Export");
        stage.settle();
        stage.click("sheet-ok");
        stage.settle();
        const auto file = folder.path / (std::string(id) + ".png");
        stage.choose({file});
        stage.settle();
        // The fourth byte is the alpha of the first pixel: 255 where the task lies on paper, 0
        // where the background starts out clear.
        EXPECT_EQ(decode_image(*read_file(file)).value().rgba[3], id == "social" ? 255 : 0) << id;
    }
}
