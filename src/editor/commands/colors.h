// The colors of new objects, which the selected ones take as well.
#pragma once

struct Editor;

void use_default_colors(Editor& editor);  // white, with a thin black outline
void swap_colors(Editor& editor);         // of fill and stroke; of new objects only while nothing is selected
void use_no_fill(Editor& editor);
void fill_with_color(Editor& editor);  // the one before, where there is none now
