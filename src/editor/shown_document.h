// Which of the open documents is shown. Each of the others keeps how it was looked at.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

struct Editor;

void switch_document(Editor& editor, std::size_t index);
bool show_document(Editor& editor, std::uint32_t number);                // false when it is not open
bool switch_to_file(Editor& editor, const std::filesystem::path& path);  // false when it is not open
void show_start(Editor& editor);                                         // none is shown, all stay open

// Ends what the tools have begun in the shown document.
void finish_work(Editor& editor);
// After the shown document has become another one.
void show_active_document(Editor& editor);
