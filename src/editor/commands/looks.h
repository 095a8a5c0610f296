// Changes of how the selected objects look. Inspector sections, sheets and tools share them.
#pragma once

#include "document/effects/effects.h"
#include "editor/edit.h"

// Changes the effects of each selected object, but not of what selected groups hold, as the step "Effects". The scale
// is how long a point of theirs is on the page.
void edit_effects(Editor& editor, const gui::Fn<void(std::vector<Effect>&, const LengthScale& scale)>& change);
// Adds the effect to each selected object.
void add_effect(Editor& editor, const Effect& effect);
void add_last_effect(Editor& editor);  // once more
// Why an effect shows nothing on this object, or not on all of it.
std::optional<Tr> why_not_shown(const Document& drawing, const Node& node, const Effect& effect);
// Fills and strokes, also of all that selected groups hold. The scale is how long one point of the strokes is on the
// page.
using ChangeLook = gui::Fn<void(Appearance&, double scale)>;
void edit_looks(Editor& editor, Text step, const ChangeLook& change);
void preview_looks(Editor& editor, const ChangeLook& change);  // until `end_preview`
