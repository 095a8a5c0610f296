// The start of the application: from the files on the command line to the open window.
#pragma once

#include <filesystem>
#include <future>
#include <optional>
#include <vector>

#include "editor/editor.h"
#include "platform/system.h"
#include "state/state_files.h"

struct Launch {
    std::vector<std::filesystem::path> files;
    std::optional<platform::Folders> folders;  // none: nothing is remembered or kept
    platform::Lock first;                      // null: another program runs, and takes the files of later launches
    std::future<AppState> state;
};

// Runs inside the application, on its main thread. Gives the editor of the open window.
gui::Entity<Editor> launch(Launch& start);
