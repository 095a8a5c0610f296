// Colors that go well with the fill of the selection.
#pragma once

#include "editor/inspector/inspector.h"

gui::El color_ideas_section(Editor& editor, const Inspected& inspected);
