// The colors that a file keeps, and the objects that use them. Colors are compared with eight bits a component.
#pragma once

#include "document/state.h"

// Puts it among those without a group, unless the file has it already or no room.
void add_swatch(DocumentState& state, const Color& color);
// What is painted with a global one follows its new color: fills, strokes and letters, also with fades, in clips,
// symbols, patterns and styles. Masks stay, where colors say how much shows.
void change_swatch(DocumentState& state, std::size_t at, const std::string& name, const Color& color, bool global);
void remove_swatch(DocumentState& state, std::size_t at);
void remove_unused_swatches(DocumentState& state);
