#include "editor/files/print.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "editor/edit.h"
#include "editor/editor_testing.h"
#include "editor/new_object.h"

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

// Stands for the system's program for printing.
void make_printer(const fs::path& folder, const std::string& does) {
    const fs::path printer = folder / "lp";
    std::ofstream(printer) << "#!/bin/sh\ncd " << folder << "\n" << does << "\n";
    fs::permissions(printer, fs::perms::owner_all);
}

}  // namespace

TEST(Print, HandsOverACopyAndKeepsItForADay) {
    TemporaryFolder folder;
    setenv("XDG_CACHE_HOME", folder.path.c_str(), 1);
    const std::string paths = getenv("PATH");
    TestEditor editor;
    editor.open_window();
    editor->document()->title = "Plan: Q3 Été";
    edit(*editor, "", [](Edit& e) {
        const Artboard card{"", {0, 0, 241, 156}, {}};
        e.drawing().artboards = {card, card, {"", {300, 0, 1200, 1200}, {}}};
        TextObject name{AreaFrame{{10, 10, 20, 12}}, {{.runs = {{"Charlotte"}}}}};
        static_cast<void>(add_object(e, {.kind = std::move(name)}));
    });

    setenv("PATH", (folder.path / "nothing").c_str(), 1);
    print(*editor);
    editor.stage.settle();
    EXPECT_THAT(editor.stage.text("toast"),
                HasSubstr("Printing did not start: no program to print PDF files was found. Export"));
    editor.stage.click("toast-action");
    editor.stage.settle();
    editor.stage.choose({folder.path / "all.pdf"});
    editor.stage.settle();
    EXPECT_THAT(read_file(folder.path / "all.pdf").value_or(""), HasSubstr("/Count 3"));

    const fs::path copies = folder.path / "org.vorm.illustration/print-copies", old = copies / "old";
    EXPECT_TRUE(fs::is_empty(copies));
    setenv("PATH", folder.path.c_str(), 1);
    make_printer(folder.path, "echo 'lp: Error - No default destination available.' >&2; exit 1");
    print(*editor);
    editor.stage.settle();
    EXPECT_THAT(editor.stage.text("toast"), HasSubstr("did not start: Error - No default destination available"));
    EXPECT_TRUE(fs::is_empty(copies));

    fs::create_directory(old);
    fs::last_write_time(old, fs::file_time_type::clock::now() - std::chrono::hours(25));
    make_printer(folder.path, "/bin/cp \"$4\" paper.pdf");
    print(*editor);
    editor.stage.settle();
    EXPECT_THAT(
        editor.stage.text("toast"),
        HasSubstr("Sent “Plan: Q3 Été” to the printer. Texts whose last words do not fit, and are missing: 1."));
    EXPECT_THAT(read_file(folder.path / "paper.pdf").value_or(""), HasSubstr("%PDF"));
    EXPECT_FALSE(fs::exists(old));
    for (const auto& copy : fs::directory_iterator(copies)) {
        const auto pages = [&](const char* name) { return read_file(copy.path() / name).value_or("none"); };
        EXPECT_THAT(pages("Plan_ Q3 Été.pdf"), HasSubstr("/Count 2")) << "both sides of a card on one sheet";
        EXPECT_THAT(pages("Plan_ Q3 Été 2.pdf"), HasSubstr("/Count 1")) << "what is larger leaves them as they are";
    }

    edit(*editor, "", [](Edit& e) { e.drawing().artboards = {{"", {300, 0, 1200, 1200}, {}}}; });
    print(*editor);
    editor.stage.settle();
    setenv("PATH", paths.c_str(), 1);
    EXPECT_EQ(editor.stage.text("toast"), "Sent “Plan: Q3 Été” to the printer.") << "the name lies beside the page";
}
