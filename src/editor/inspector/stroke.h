// The outline of the selection. A change reaches the lowest stroke of each object, also inside groups.
#pragma once

#include "editor/inspector/inspector.h"

gui::El stroke_section(Editor& editor, const Inspected& inspected);

// These also hold for new shapes, and give a stroke to objects without one.
void choose_stroke(Editor& editor, const Color& color);
void set_stroke_width(Editor& editor, double points);
void remove_stroke(Editor& editor);

enum class StrokePaint : std::uint8_t { color, fade };
void set_stroke_paint(Editor& editor, StrokePaint paint);

void set_stroke_cap(Editor& editor, StrokeCap cap);
void set_stroke_join(Editor& editor, StrokeJoin join);
void set_miter_limit(Editor& editor, double widths);
void set_stroke_align(Editor& editor, StrokeAlign align);

void set_dashed(Editor& editor, bool dashed);
void set_dash(Editor& editor, double points);
void set_dash_gap(Editor& editor, double points);
void set_dash_shift(Editor& editor, double points);

enum class Thickness : std::uint8_t { even, thin_start, thin_end, both_thin };
void set_thickness(Editor& editor, Thickness thickness);

enum class ArrowEnds : std::uint8_t { none, end, start, both };  // as bits
void set_arrow_ends(Editor& editor, ArrowEnds ends);             // a new arrowhead is like the one at the other end
void set_arrow_kind(Editor& editor, ArrowKind kind);
void set_arrow_size(Editor& editor, double percent);
