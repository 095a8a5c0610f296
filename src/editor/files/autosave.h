// Unsaved work: copied to the disk while people draw, and offered at the next start when the program ended without
// them.
#pragma once

#include <vector>

#include "gui/core/fn.h"
#include "package/journal.h"

struct Editor;
struct OpenDocument;

void start_autosave(Editor& editor);

// Writes the document's journal in the background. `kept` is called once it is on the disk.
void autosave(Editor& editor, OpenDocument& tab, const gui::Fn<void()>& kept = {});
bool is_autosave_due(const OpenDocument& tab, Time now, bool dragging);

void keep_unsaved_work(Editor& editor);  // when the program ends; waits for the disk
void offer_recovery(Editor& editor, std::vector<JournalEntry> found);
