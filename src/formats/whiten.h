// Masks that hide by their opacity alone, whatever their colors are.
#pragma once

#include "document/node.h"

// The document has the patterns and pictures of the mask, and takes white ones.
void whiten(Document& document, Node& mask);
