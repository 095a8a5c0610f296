// Objects from another drawing: imported, placed and pasted ones.
#pragma once

#include "document/state.h"

// The symbols, patterns, text styles and pictures that the objects use come along, under free ids, unless the drawing
// has the same. The objects keep theirs.
Nodes adopt_nodes(DocumentState& state, const DocumentState& source, Nodes nodes);
