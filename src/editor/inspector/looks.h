// The stack of fills and strokes of the selected objects: add, color, reorder, hide, remove.
#pragma once

#include "editor/inspector/inspector.h"

gui::El looks_section(Editor& editor, const Inspected& inspected);
