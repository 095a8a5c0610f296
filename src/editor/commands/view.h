// How the drawing is shown: zoom, full screen, panels, outlines.
#pragma once

#include "editor/view.h"

struct Editor;

void zoom_in(Editor& editor);
void zoom_out(Editor& editor);
void zoom_to_actual_size(Editor& editor);
void fit_artboard(Editor& editor);
void fit_all_artboards(Editor& editor);
void next_screen_mode(Editor& editor);  // without panels, then the full screen, then as before
void toggle_panels(Editor& editor);
void toggle_outlines(Editor& editor);

// For motions of the view: none where people prefer that nothing moves.
CanvasView::Now motion_start();
