// Files become open documents.
#pragma once

#include <filesystem>
#include <vector>

struct Editor;

// Reads the file in the background, unless it is open already.
void open_file(Editor& editor, const std::filesystem::path& path);

void open(Editor& editor);  // asks which files
void open_recent(Editor& editor, std::size_t number);
