// Copy, cut and paste, also between programs.
#pragma once

#include <cstdint>

struct Editor;

enum class PasteMode : std::uint8_t { paste, in_front, in_back, in_place };

void copy_selection(Editor& editor, bool cut);
// What these copy is for other programs.
void copy_as_picture(Editor& editor);
void copy_as_svg(Editor& editor);
void paste(Editor& editor, PasteMode mode);
void paste_all_boards(Editor& editor);
