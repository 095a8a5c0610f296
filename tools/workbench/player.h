// A person at the program, as it starts, without a display.
#pragma once

#include <optional>

#include "base/temporary_folder.h"
#include "command.h"
#include "editor/editor.h"
#include "gui/test/stage.h"

class Player {
public:
    // Starts it with the options of `play`. Throws when the drawing can't be opened.
    explicit Player(const Arguments& arguments);

    void step(const std::string& line);  // the README lists them; throws the reason when it can't be done
    gui::Stage& stage() { return *stage_; }
    Editor& editor() { return *editor_; }

private:
    struct Home : TemporaryFolder {  // nothing of the person's own is read or changed
        Home();
    };

    void start(std::vector<std::filesystem::path> files);
    void restart();

    Home home_;
    gui::Size size_;
    double scale_;
    std::optional<gui::Stage> stage_;
    gui::Entity<Editor> editor_;
};
