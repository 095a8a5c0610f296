// The steps between the objects of a blend.
#pragma once

#include "document/effects/effects.h"
#include "editor/inspector/inspector.h"

std::optional<BlendEffect> blend_of(const Inspected& inspected);
gui::El blend_section(Editor& editor, const Inspected& inspected);

void set_blend_spacing(Editor& editor, BlendSpacing spacing);
void set_blend_steps(Editor& editor, double steps);
void set_blend_gap(Editor& editor, double length);  // in the drawing's unit
