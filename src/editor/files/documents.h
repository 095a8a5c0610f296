// The documents that are open in a window. One is shown; each of the others keeps how it was looked at.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

#include "package/document_tab.h"

struct Editor;

void add_document(Editor& editor, DocumentTab tab);  // behind the others, and shows it
void switch_document(Editor& editor, std::size_t index);
bool switch_to_file(Editor& editor, const std::filesystem::path& path);  // false when it is not open
void show_start(Editor& editor);                                         // none is shown, all stay open
void close_document(Editor& editor, std::uint32_t number);               // without asking

// After the shown document has become another one.
void show_active_document(Editor& editor);
