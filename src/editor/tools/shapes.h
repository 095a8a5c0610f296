// The tools that draw shapes and grids: by a drag, or by a click and a typed size.
#pragma once

#include "editor/tool.h"
#include "editor/tools/drawn_shape.h"

Tool tool_of(ShapeKind kind);

// Adds a shape, or a group of a grid's lines, as one step.
void draw_shape(Editor& editor, ShapeKind kind, const ShapeDrag& drag, const ShapeOptions& options);

// Asks for the size of a shape whose first corner is known.
void open_exact_size(Editor& editor, ShapeKind kind, Point corner);

// The kinds to choose from, and what can be set for the chosen one.
void add_shape_options(Editor& editor, ContextBar& bar);
