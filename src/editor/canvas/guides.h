// Guides: pulled out of the rulers, moved, and dropped on a ruler to be removed.
#pragma once

#include "editor/tool.h"

constexpr double ruler_size = 22;            // pixels
constexpr std::size_t most_guides = 10'000;  // in a drawing

// Unless there is one at this place, or too many.
void add_guide(std::vector<Guide>& guides, GuideAxis axis, double at);
void add_guides(std::vector<Guide>& guides, const Rect& box);  // along its sides

// None when the pointer is neither on a ruler nor, with the Select tool, on a guide.
Drag guide_drag(Editor& editor, const Pointer& press);
std::optional<gui::Cursor> guide_cursor(const Editor& editor, const Pointer& p);
