#include "effects/expand.h"

Document expand_effects(const Document& document, const ExpandOptions&) { return document; }
