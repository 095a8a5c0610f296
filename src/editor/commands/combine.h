// Makes new shapes of the selected ones.
#pragma once

#include <optional>

#include "document/effects/effects.h"
#include "geometry/combine.h"

struct Editor;

// Where shapes are to stay editable, they are only shown as one.
void combine(Editor& editor, CombineOp op);
void combine_live(Editor& editor, CompoundOp op);
// Of the only selected object, when it is shapes that are shown as one.
std::optional<CompoundOp> live_combination(const Editor& editor);
