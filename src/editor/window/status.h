// The line below the canvas: zoom, artboards, the pointer, and what is selected.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El status_bar(Editor& editor);
