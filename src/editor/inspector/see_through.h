// How much shows of what lies under the selection, and how their colors mix.
#pragma once

#include "editor/inspector/inspector.h"

gui::El see_through_section(Editor& editor, const Inspected& inspected);

void set_opacity(Editor& editor, double percent);
void set_blend_mode(Editor& editor, BlendMode mode);
