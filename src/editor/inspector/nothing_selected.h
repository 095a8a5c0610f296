// What the inspector shows while nothing is selected: the colors of new shapes, and commands for the whole document.
#pragma once

#include "editor/inspector/inspector.h"

gui::El new_shapes_section(Editor& editor, const Inspected& inspected);
gui::El document_section(Editor& editor, const Inspected& inspected);

// The paint is &Editor::fill or &Editor::stroke.
void set_new_color(Editor& editor, std::optional<Color> Editor::*paint, const std::optional<Color>& color);
