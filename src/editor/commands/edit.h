// Undoing, deleting and duplicating.
#pragma once

struct Editor;

void undo(Editor& editor);
void redo(Editor& editor);
void delete_selected(Editor& editor);  // the selected points, else the objects
void duplicate(Editor& editor);
