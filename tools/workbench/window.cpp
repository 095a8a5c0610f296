#include "editor/window/window.h"

#include <algorithm>

#include "command.h"
#include "document/selection.h"
#include "editor/files/documents.h"
#include "editor/menus.h"
#include "editor/preferences.h"
#include "formats/formats.h"
#include "gui/platform/headless.h"
#include "gui/test/stage.h"
#include "preferences.h"
#include "shell/actions.h"
#include "shell/home/start_screen.h"

static Result<void> draw_window(const Arguments& arguments) {
    gui::Stage stage(
        {arguments.option("--width", 1360), arguments.option("--height", 860)}, arguments.option("--scale", 1));
    use_preferences(preferences_of(arguments));
    const auto editor = gui::make<Editor>();
    use_actions(editor, shell_actions());
    gui::on_action<EditorAction>(on(*editor, run_action));
    use_menus(editor);

    editor->start_screen = gui::make<StartScreen>(editor);

    stage.open(gui::make<EditorWindow>(editor));
    editor->window = &stage.window();
    if (arguments.words[0] != "-") {
        auto drawing = open_document_file(arguments.words[0]);
        if (!drawing) return fail(drawing.error());
        add_document(*editor, std::move(*drawing));
        std::vector<Id> selected = selectable_ids_in_rect(editor->shown()->drawing);
        const auto first = static_cast<std::size_t>(arguments.option("--from", 1)) - 1;
        selected.erase(selected.begin(), selected.begin() + std::min(first, selected.size()));
        selected.resize(std::min(selected.size(), static_cast<std::size_t>(arguments.option("--select", 0))));
        editor->select(std::move(selected));
    }

    const auto given = [&](const char* option) {
        const auto found = arguments.texts.find(option);
        return found == arguments.texts.end() ? "" : found->second;
    };
    if (const std::string name = given("--run"); !name.empty()) run(*editor, name);
    if (const gui::Size size = stage.window().size(); &stage.window() != editor->window)  // the settings, for example
        stage.platform().active->resize(
            {arguments.option("--width", size.width), arguments.option("--height", size.height)});
    if (const std::string id = given("--click"); !id.empty()) stage.click(id);
    if (const std::string id = given("--hover"); !id.empty()) stage.hover(id);
    stage.advance(1000);
    stage.png(arguments.words[1]);
    return {};
}

const Command window_command{
    "window",
    "FILE OUT.png [--welcome] [--dark] [--advanced] [--select N] [--from N] [--run vector::Group] [--click id] "
    "[--hover id] [--width N] [--height N] [--scale N] [--language de]",
    "draws the editor's window with a drawing, or with \"-\" the start screen, or the window that a command opens", 2,
    draw_window};
