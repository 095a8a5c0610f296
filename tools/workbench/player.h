// A person at the program, as it starts, without a display.
#pragma once

#include "base/temporary_folder.h"
#include "command.h"
#include "editor/editor.h"
#include "gui/test/stage.h"

struct Player {
    // Starts it with the options of `play`. Throws when the drawing can't be opened.
    explicit Player(const Arguments& arguments);

    void step(const std::string& line);  // the README lists them; throws the reason when it can't be done

    struct Home : TemporaryFolder {  // nothing of the person's own is read or changed
        Home();
    } home;
    gui::Stage stage;
    gui::Entity<Editor> editor;
};
