// Mirroring and turning the selection as a whole.
#pragma once

#include "base/texts.h"
#include "document/commands/transform.h"

struct Edit;
struct Editor;

struct LastMove {
    std::optional<Transform> by;  // what Repeat Last Move repeats
};

// These give what was done, which Repeat Last Move repeats. None: what is selected takes no room.
std::optional<Transform> flip(Edit& e, Axis axis);  // in its place
std::optional<Transform> quarter_turn(Edit& e);

// As one step, which Repeat Last Move repeats.
void transform_selected(Editor& editor, Text step, const Transform& by);
