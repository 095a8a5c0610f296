// The fill of the selection, and how overlapping parts of a path are filled.
#pragma once

#include "editor/inspector/inspector.h"

gui::El overlap_section(Editor& editor, const Inspected& inspected);
gui::El fill_section(Editor& editor, const Inspected& inspected);
