// Fills objects with patterns: ready ones, those of the drawing, and new ones from what is selected.
#pragma once

#include "editor/inspector/inspector.h"

gui::El patterns_section(Editor& editor, const Inspected& inspected);
