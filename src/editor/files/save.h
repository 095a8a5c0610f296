// Saving, and asking before changes are lost.
#pragma once

#include <cstdint>
#include <filesystem>

#include "gui/core/fn.h"

struct Editor;
struct OpenDocument;

// What goes on once a document is saved, or its changes are given up. Dropped when people cancel or saving fails.
using Continue = gui::Fn<void(Editor&)>;

// To the document's own file; asks for one where there is none, or when `as_new`.
void save_document(Editor& editor, std::uint32_t number, bool as_new, Continue then = {});
// Once this one has written the file: others that were opened from it or saved to it are in no file any more. People
// are asked about them, unless these only show what it was before.
void mark_replaced(Editor& editor, const std::filesystem::path& file, std::uint32_t by, bool is_lost = true);
// Asks about each document with unsaved changes in turn.
void confirm_unsaved_then(Editor& editor, Continue then);

bool is_being_saved(const OpenDocument& tab);

void save(Editor& editor);
void save_as(Editor& editor);
void save_copy(Editor& editor);        // leaves the document as it is
void revert_to_saved(Editor& editor);  // reads the file again
// What the shown document's file holds by now, for whoever opens it again; tells of it where there are own changes.
void show_changes_by_others(Editor& editor);
void close_after_asking(Editor& editor, std::uint32_t number);
void close_shown(Editor& editor);  // the document; the program where none is open
