// Objects from another drawing: imported, placed and pasted ones.
#pragma once

#include "document/node.h"

// The symbols, patterns and pictures that the objects use come along, under free ids, unless the
// document has the same. The objects keep theirs.
Nodes adopt_nodes(Document& document, const Document& source, Nodes nodes);
