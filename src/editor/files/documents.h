// Adds documents to those that are open in a window, and takes them out.
#pragma once

#include <cstddef>
#include <cstdint>

#include "gui/core/fn.h"
#include "package/document_tab.h"

struct Editor;
struct OpenDocument;

std::string name_of(const OpenDocument& tab);              // for files: the title without its ending
std::filesystem::path folder_of(const OpenDocument& tab);  // for files: its own, or where people keep theirs

// Where copies of samples lie. No file chooser leads there, so people save what they make of them somewhere else.
std::filesystem::path samples_folder();

// Behind the others, and shows it.
void add_document(Editor& editor, DocumentTab tab);
// The same without showing it. `kept` is called once a copy of its unsaved work is on the disk.
OpenDocument& add_tab(Editor& editor, DocumentTab tab, const gui::Fn<void()>& kept = {});
void add_new_document(Editor& editor);                      // an empty page
void close_document(Editor& editor, std::uint32_t number);  // without asking
