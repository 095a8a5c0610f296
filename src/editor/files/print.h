// Printing: the system prints a PDF copy of the drawing.
#pragma once

struct Editor;

void print(Editor& editor);
