// The fill of the selection, and how overlapping parts of a path are filled.
#pragma once

#include "editor/inspector/inspector.h"

gui::El overlap_section(Editor& editor, const Inspected& inspected);
gui::El fill_section(Editor& editor, const Inspected& inspected);

enum class FillKind : std::uint8_t { none, color, linear, radial };

void choose_fill(Editor& editor, const Color& color);  // also for new shapes
void remove_fill(Editor& editor);
void set_fill_kind(Editor& editor, FillKind kind);  // keeps the color
void set_fill_rule(Editor& editor, FillRule rule);

// What a fade over an object is measured by: its box in its own coordinates.
std::optional<Rect> own_bounds(const Document& document, const Node& node);
// From a color to white: across the box, or outwards from its centre.
Gradient fade_to_white(GradientKind kind, const Color& color, const Rect& box);
