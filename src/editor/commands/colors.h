// Fills and strokes: those of the selected objects, which new ones take as well.
#pragma once

#include <cstdint>
#include <optional>

#include "document/commands/appearance.h"

struct Edit;
struct Editor;
struct Node;

enum class FillKind : std::uint8_t { none, color, linear, radial };

// Fills are those of the letters selected while a text is typed, else of all selected objects.
void change_fills(const Editor& editor, Edit& e, const ChangeFill& change);

void remove_fill(Editor& editor);
void set_fill_rule(Edit& e, FillRule rule);

void choose_fill(Editor& editor, const Color& color);
// The same for a click on a color of a palette. Open lines without a fill stay lines, and take it as their own color
// unless they lie on the ground of their group.
void paint_with(Editor& editor, const Color& color);
void preview_fill(Editor& editor, const std::optional<Color>& color);  // until one is chosen; none ends it
void choose_fill_kind(Editor& editor, FillKind kind);

void use_default_colors(Editor& editor);  // white, with a thin black outline
void swap_colors(Editor& editor);         // of fill and stroke; of new objects only while nothing is selected
void use_no_fill(Editor& editor);
void fill_with_color(Editor& editor);  // where there is none, with the last one

// From a color to white: from side to side of the box, or outwards from its centre.
Gradient fade_to_white(GradientKind kind, const Color& color, const Rect& box, Point along = {1, 0});

bool has_colors(const Node& node);  // that can be changed
