// What the application around the editor asks of it: start-up, the start screen, the settings.
#pragma once

#include <filesystem>
#include <string>

struct Editor;

// Whether assistants can work here, as the title bar shows it. A global value, set by the application.
struct AiStatus {
    bool on = false;
    std::string assistant;  // the first one that is connected
    bool working = false;
};

bool is_openable(const std::filesystem::path& file);  // by its name alone

// Ends the program, once people have been asked about unsaved changes.
void quit(Editor& editor);
