// How deep objects lie within one another. Renderers and exports stop at a limit, so edits keep above it.
#pragma once

#include "document/node.h"

// The deepest level that is drawn. Top-level layers have level 0; what they, masks and symbols hold lies one deeper,
// and an effect puts its object two levels down.
inline constexpr int deepest_drawn_level = 63;

// Whether the drawing has become deeper than that, and deeper than it was.
bool nests_too_deep(const Document& before, const Document& after);

// Where objects lie too deep to be drawn, plain groups give way to what they hold.
void merge_deep_groups(Document& document);
