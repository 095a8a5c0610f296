// Which of the open documents is shown. Each of the others keeps how it was looked at.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

struct Color;
struct Document;
struct Editor;
struct OpenDocument;

void switch_document(Editor& editor, std::size_t index);
bool show_document(Editor& editor, std::uint32_t number);                // false when it is not open
bool switch_to_file(Editor& editor, const std::filesystem::path& path);  // false when it is not open
void show_start(Editor& editor);                                         // none is shown, all stay open

// Ends what the tools have begun in the shown document.
void finish_work(Editor& editor);
// After the shown document has become another one.
void show_active_document(Editor& editor);
// After a change or an undo: ends the work in a group that is gone, or that holds nothing of what is selected. All
// outside of it looks pale, and what people work on never does.
void leave_group_unless_inside(OpenDocument& tab);

// The shown drawing, in which a group that was entered lies as it was drawn, not bent into a shape.
const Document& drawing_at_work(const Editor& editor);

// New objects are filled with it while this document is shown, or until people choose another one.
void lend_fill(Editor& editor, const Color& color);
