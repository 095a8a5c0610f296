// Effects that show an object several times.
#pragma once

#include "document/node.h"

// In the object's own coordinates, where it takes this room. The first place is its own.
std::vector<Transform> copy_places(const TransformEffect& effect, const Rect& box);
std::vector<Transform> copy_places(const RepeatEffect& effect, const Rect& box);

bool has_copies(const Node& node);
// A group of all copies, which stand in for the object under its id. None where nothing shows, or too many to tell them
// apart.
std::optional<Node> shown_copies(const Document& document, const Node& node);
