// From the drawing to the screen.
#pragma once

struct Editor;

// Hands the drawing that is shown to the canvas. Call it after every change of what there is to see.
void refresh_canvas(Editor& editor);
