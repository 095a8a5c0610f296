// Colors that go well with the fill of the selection.
#pragma once

#include "editor/inspector/inspector.h"

gui::El color_ideas_section(Editor& editor, const Inspected& inspected);

// Turns the hue by degrees, and raises saturation and brightness by percent of their range.
Color shifted(const Color& color, double hue, double saturation, double brightness);
