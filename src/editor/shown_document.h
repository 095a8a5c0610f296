// Which of the open documents is shown. Each of the others keeps how it was looked at.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>

struct Editor;

void switch_document(Editor& editor, std::size_t index);
bool show_document(Editor& editor, std::uint32_t number);                // false when it is not open
bool switch_to_file(Editor& editor, const std::filesystem::path& path);  // false when it is not open
void show_start(Editor& editor);                                         // none is shown, all stay open
std::optional<std::size_t> tab_of_file(const Editor& editor, const std::filesystem::path& path);

// Whether people are in the middle of something in the shown document: a drag, a path or text that they have begun, a
// value that they type or pick. Whatever arrives meanwhile leaves the document and its selection as they are.
bool is_at_work(const Editor& editor);
// For what took time to read: it waits in its tab while people are at work.
void show_unless_at_work(Editor& editor, std::size_t index);

// Ends what the tools have begun in the shown document.
void finish_work(Editor& editor);
void leave_field(Editor& editor);  // gives the keys back to the canvas
// After the shown document has become another one.
void show_active_document(Editor& editor);
