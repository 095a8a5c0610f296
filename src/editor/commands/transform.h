// Mirroring and turning the selection as a whole.
#pragma once

#include "base/texts.h"
#include "document/commands/transform.h"

struct Editor;

void flip(Editor& editor, Axis axis);  // in its place
void quarter_turn(Editor& editor);
void repeat_last_move(Editor& editor);

// As one step, which Repeat Last Move repeats.
void transform_selected(Editor& editor, Text step, const Transform& by);
