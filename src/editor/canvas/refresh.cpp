#include "editor/canvas/refresh.h"

#include "editor/editor.h"

void refresh_canvas(Editor& editor) { editor.notify(); }
