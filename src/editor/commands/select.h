// Commands that choose what is selected.
#pragma once

#include <cstdint>

struct Editor;

enum class SameAttribute : std::uint8_t { fill, stroke, width, opacity, kind };

void select_all(Editor& editor);
void select_all_on_artboard(Editor& editor);
void deselect(Editor& editor);
void select_inverse(Editor& editor);
// All objects that are like the first selected one.
void select_same(Editor& editor, SameAttribute attribute);
