// The line below the canvas: zoom, artboards, the pointer, and what is selected.
#pragma once

#include <string>

#include "gui/element/element.h"

struct Editor;
struct History;

std::string active_artboard_label(const History& history);  // "Card, 2 of 5"
gui::El status_bar(Editor& editor);
