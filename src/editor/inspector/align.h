// Buttons that line the selection up and spread it out, and what they go by.
#pragma once

#include "editor/inspector/inspector.h"

gui::El align_section(Editor& editor, const Inspected& inspected);

enum class AlignTo : std::uint8_t { each_other, first, artboard };
void set_align_to(Editor& editor, AlignTo to);  // the object selected first, or the active artboard
void set_fixed_gap(Editor& editor, bool fixed);
void set_gap(Editor& editor, double length);  // in the drawing's unit
