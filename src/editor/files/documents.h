// The documents that are open in a window. One is shown; each of the others keeps how it was looked at.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

#include "gui/core/fn.h"
#include "package/document_tab.h"

struct Editor;
struct OpenDocument;

std::string name_of(const OpenDocument& tab);  // for files: the title without its ending

// Behind the others, and shows it. `kept` is called once a copy of its unsaved work is on the disk.
void add_document(Editor& editor, DocumentTab tab, const gui::Fn<void()>& kept = {});
void add_new_document(Editor& editor);  // an empty page
void switch_document(Editor& editor, std::size_t index);
bool switch_to_file(Editor& editor, const std::filesystem::path& path);  // false when it is not open
void show_start(Editor& editor);                                         // none is shown, all stay open
void close_document(Editor& editor, std::uint32_t number);               // without asking

// Ends what the tools have begun in the shown document.
void finish_work(Editor& editor);
// After the shown document has become another one.
void show_active_document(Editor& editor);
