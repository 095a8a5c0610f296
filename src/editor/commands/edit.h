// Undoing, deleting and duplicating.
#pragma once

#include <cstddef>

struct Edit;
struct Editor;

void undo(Editor& editor);
void redo(Editor& editor);
void go_to_step(Editor& editor, std::size_t step);  // of the history; later ones stay until the next change
void delete_selected(Editor& editor);               // the selected points, else the objects
void duplicate(Edit& e);
