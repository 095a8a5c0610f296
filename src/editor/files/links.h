// Pictures that stay files of their own. The drawing keeps a copy of each, which shows while the file is away.
#pragma once

#include <filesystem>

struct Editor;

void place_linked(Editor& editor);  // asks which files
void place_linked_file(Editor& editor, const std::filesystem::path& path);
