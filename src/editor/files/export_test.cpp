#include "editor/files/export.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "document/create.h"
#include "editor/actions.h"
#include "editor/commands/clipboard.h"
#include "editor/commands/looks.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/files/documents.h"
#include "pictures/decode.h"
#include "ui/toast.h"

namespace fs = std::filesystem;

namespace {

struct ExportFiles : testing::Test {
    TemporaryFolder folder;
    TestEditor editor;
    gui::Stage& stage = editor.stage;

    ExportFiles() {
        editor.open_window();
        editor->document()->title = "Logo.v2.qvec";
        edit(*editor, "Artboards", [](Edit& e) {
            e.drawing().artboards = {{"Same", {0, 0, 10, 10}, {}}, {"Same", {20, 0, 30, 10}, {}}};
        });
    }
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder.path)) names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }
    void choose(const fs::path& path) {
        stage.settle();
        stage.choose({path});
        stage.settle();
    }
};

TEST_F(ExportFiles, SayWhatIsMissingInThem) {
    edit(*editor, tr("Move"), [](Edit& e) {
        const TextObject words{PointFrame{}, {{.runs = {{"a", {.family = "Lost Sans"}}}}}};
        add_to_layer(e.drawing(), 0, {.id = 50, .kind = words});
    });
    run(*editor, "vector::ExportPng");
    choose(folder.path / "a.png");
    EXPECT_NE(stage.text("toast").find("Fonts this computer lacks"), std::string::npos) << stage.text("toast");

    editor->document()->history.active_artboard = 1;
    run(*editor, "vector::ExportPng");
    choose(folder.path / "b.png");
    EXPECT_EQ(stage.text("toast"), "Exported “b.png”.") << "the text is not on this artboard";

    edit(*editor, "Hole", [](Edit& e) {
        add_to_layer(e.drawing(), 0, {.kind = ShapeObject{EllipseShape{{90, 0, 95, 5}}, {{Fill{}}}}});
    });
    for (const auto& [command, file] : {std::pair("vector::ExportDxf", "b.dxf"), {"vector::ExportPng", "b.png"}}) {
        run(*editor, command);
        choose(folder.path / file);
        EXPECT_EQ(stage.text("toast").contains("outside every artboard"), std::string_view(file) == "b.dxf");
    }
    run(*editor, "vector::Undo");

    prompt_export(*editor, {.scope = ExportScope::all_artboards, .kind = ExportKind::separations});
    choose(folder.path / "c.pdf");
    EXPECT_EQ(stage.text("toast"), "Exported “c.pdf”. The file holds the first artboard only.");

    edit(*editor, "Template",
         [](Edit& e) { std::get<Layer>(e.drawing().layers.edit(0).edit().kind).is_template = true; });
    run(*editor, "vector::ExportPng");
    choose(folder.path / "d.png");
    EXPECT_EQ(stage.text("toast"), "Exported “d.png”. Objects on template layers, left out of the export: 1.");
}

TEST_F(ExportFiles, TheEndingSaysTheFormat) {
    run(*editor, "vector::ExportPng");
    choose(folder.path / "a.svg");
    EXPECT_EQ(files(), std::vector<std::string>{"a.png"});
    EXPECT_TRUE(editor->document()->exported);
    EXPECT_FALSE(editor->document()->is_modified() && editor->document()->path);

    // The chooser has not asked about this name.
    std::ofstream(folder.path / "a.png") << "mine";
    run(*editor, "vector::ExportPng");
    choose(folder.path / "a.svg");
    stage.answer("Cancel");
    stage.settle();
    EXPECT_EQ(*read_file(folder.path / "a.png"), "mine");
}

TEST_F(ExportFiles, PagesHaveTheDocumentsBleed) {
    edit(*editor, "Bleed", [](Edit& e) { e.state.settings.edit().bleed = 9; });
    run(*editor, "vector::ExportPdf");
    choose(folder.path / "one.pdf");
    prompt_folder_export(*editor, {}, {ExportKind::pdf}, "two");
    choose(folder.path);
    for (const char* name : {"one.pdf", "two.pdf"})
        EXPECT_TRUE(read_file(folder.path / name)->contains("/MediaBox [0 0 28 28]")) << name;
}

TEST_F(ExportFiles, SelectedLinesKeepTheirWidthAndShadow) {
    edit(*editor, "Line", [](Edit& e) {
        Stroke stroke;
        stroke.width = 4;
        const Id id = add_to_layer(e.drawing(), 0, {.kind = ShapeObject{LineShape{{0, 50}, {30, 50}}, {{stroke}}}});
        e.selection = {id};
    });
    prompt_export(*editor, {.scope = ExportScope::selection, .kind = ExportKind::png});
    choose(folder.path / "line.png");
    EXPECT_EQ(picture_size(*read_file(folder.path / "line.png"))->height, 4u);

    add_effect(*editor, ShadowEffect{.x = 0, .y = 20, .blur = 0});
    prompt_export(*editor, {.scope = ExportScope::selection, .kind = ExportKind::png});
    choose(folder.path / "shadow.png");
    EXPECT_EQ(picture_size(*read_file(folder.path / "shadow.png"))->height, 24u);
}

TEST_F(ExportFiles, SelectionsAreAsSharpAsOnTheirArtboard) {
    const struct {
        const char* name;
        LengthUnit units;
        std::vector<Rect> boxes;
        const char* expected;
        std::vector<Path> lines = {};
    } cases[] = {
        {"whole pixels around what lies on them", LengthUnit::pixels, {{2, 5, 8, 9}, {1.4, 4.4, 7, 7}}, "1 4 7 5"},
        {"an icon that takes whole ones stays as large",
         LengthUnit::pixels,
         {{2.4, 5.4, 26.4, 29.4}, {4, 7, 20, 20}},
         "2.4 5.4 24 24"},
        {"a border between them around what lies on them",
         LengthUnit::pixels,
         {{2, 5, 8, 9}},
         "0 3 11 8",
         {rect_path({1, 4, 10, 10})}},
        {"an icon of lines between them has sharp ones",
         LengthUnit::pixels,
         {},
         "1.5 4.5 21 21",
         {rect_path({2, 5, 22, 25}), {move_to({2, 11}), line_to({22, 11})}}},
        {"a photo from between them has no border", LengthUnit::pixels, {{2.4, 5.4, 8, 9}}, "2.4 5.4 5.6 3.6"},
        {"parts that are measured in mm", LengthUnit::millimetres, {{2, 5, 8, 9}, {1.4, 4.4, 7, 7}}, "1.4 4.4 6.6 4.6"},
    };
    for (const auto& c : cases) {
        edit(*editor, "Box", [&](Edit& e) {
            e.state.settings.edit().units = c.units;
            e.selection.clear();
            const auto add = [&](const Path& path, PaintItem look) {
                const Node node{.id = e.drawing().next_id++, .kind = PathObject{.path = path, .appearance = {{look}}}};
                e.selection.push_back(add_to_layer(e.drawing(), 0, node));
            };
            for (const Rect& rect : c.boxes) add(rect_path(rect), Fill());
            for (const Path& line : c.lines) add(line, Stroke());
        });
        const fs::path file = folder.path / (std::string(c.name) + ".svg");
        prompt_export(*editor, {.scope = ExportScope::selection, .kind = ExportKind::svg});
        choose(file);
        copy_as_svg(*editor);
        stage.settle();
        for (const std::string& svg : {*read_file(file), *gui::clipboard().read("image/svg+xml")})
            EXPECT_TRUE(svg.contains("viewBox=\"" + std::string(c.expected) + "\"")) << c.name << ": " << svg;
    }
}

TEST_F(ExportFiles, FilesAreReplacedOnlyWhenPeopleAgree) {
    Result<std::vector<fs::path>> outcome;
    const auto done = [&](const Result<std::vector<fs::path>>& written) { outcome = written; };
    const ExportOptions all{.scope = ExportScope::all_artboards, .kind = ExportKind::png};
    prompt_export(*editor, all, done);
    choose(folder.path / "a.png");
    ASSERT_TRUE(outcome) << outcome.error().message;
    EXPECT_EQ(files(), (std::vector<std::string>{"a 1 Same.png", "a 2 Same.png"}));
    EXPECT_EQ(stage.text("toast"), "Exported 2 files to " + folder.path.string() + ".");
    prompt_export(*editor, all, done);
    choose(folder.path / "a.png");
    stage.answer("Cancel");
    stage.settle();
    EXPECT_EQ(outcome.error().message, "The user kept the files that were already there; nothing was exported.");
}

TEST_F(ExportFiles, TheQuestionFitsHoweverManyFilesItIsAbout) {
    edit(*editor, "Artboards", [](Edit& e) { e.drawing().artboards.resize(99, e.drawing().artboards[0]); });
    for (int i = 0; i != 2; ++i) {
        prompt_export(*editor, {.scope = ExportScope::all_artboards, .kind = ExportKind::png});
        choose(folder.path / "a.png");
    }
    const std::string question = stage.text("dialog#0");
    EXPECT_TRUE(question.contains("a 1 ") && !question.contains("a 99 ")) << question;
}

TEST_F(ExportFiles, FilesInAFolderNeverShareAName) {
    editor->document()->path = folder.path / "Logo.v2.svg";
    prompt_folder_export(*editor, {.scope = ExportScope::all_artboards}, {ExportKind::png, ExportKind::svg}, "{file}");
    choose(folder.path);
    EXPECT_EQ(files(), (std::vector<std::string>{"Logo.v2 2.png", "Logo.v2 2.svg", "Logo.v2 3.svg", "Logo.v2.png"}));
}

TEST_F(ExportFiles, TheDrawingIsTheOneThatWasShownWhenPeopleAsked) {
    prompt_folder_export(*editor, {.scope = ExportScope::all_artboards}, {ExportKind::png}, "{file} {board}");
    add_document(*editor, DocumentTab(DocumentState(new_default_document())));  // it took long to read
    choose(folder.path);
    EXPECT_EQ(files(), (std::vector<std::string>{"Logo.v2.qvec Same 2.png", "Logo.v2.qvec Same.png"}));
    EXPECT_TRUE(editor->tabs[0]->exported);
}

}  // namespace
