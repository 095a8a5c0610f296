// Undoing, deleting and duplicating.
#pragma once

struct Edit;
struct Editor;

void undo(Editor& editor);
void redo(Editor& editor);
void delete_selected(Editor& editor);  // the selected points, else the objects
void duplicate(Edit& e);
