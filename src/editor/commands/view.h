// How the drawing is shown: zoom, full screen, panels, outlines.
#pragma once

#include <cstdint>

#include "editor/view.h"

struct Editor;

void zoom_in(Editor& editor);
void zoom_out(Editor& editor);
void zoom_to_actual_size(Editor& editor);
void fit_artboard(Editor& editor);
void fit_all_artboards(Editor& editor);
// Until the frame around it shows, where a new object is larger than the view. Only while the document is shown.
void zoom_out_to_selection(Editor& editor, std::uint32_t document);
void bring_into_view(Editor& editor, const Rect& rect);  // unless it shows already
// Where the active artboard is elsewhere than before, people would look at nothing.
void follow_artboard(Editor& editor, const Rect& before);
void next_screen_mode(Editor& editor);  // without panels, then the full screen, then as before
void toggle_panels(Editor& editor);
void toggle_outlines(Editor& editor);

// For motions of the view: none where people prefer that nothing moves.
CanvasView::Now motion_start();
