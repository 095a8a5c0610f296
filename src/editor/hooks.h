// What the application around the editor asks of it: start-up, the start screen, the settings.
#pragma once

#include <filesystem>

struct Editor;

bool is_openable(const std::filesystem::path& file);  // by its name alone

// Ends the program, once people have been asked about unsaved changes.
void quit(Editor& editor);
