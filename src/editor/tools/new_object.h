// How new objects look, and where they go.
#pragma once

#include <optional>

#include "document/node.h"

struct Editor;
class Text;

// The chosen fill and stroke; a thin black stroke where there is neither.
Appearance new_object_look(const Editor& editor);
// One round stroke, also where only a fill is chosen.
Appearance new_line_look(const Editor& editor);

// Whether a layer can take new objects. Where there is none, it says so.
bool has_editable_layer(const Editor& editor);

// Adds the object to the active layer, or to another that can take it, and selects it.
// Another object can give way to it.
std::optional<Id> add_new_object(Editor& editor, const Text& step, NodeKind kind, std::optional<Id> replaced = {});
