// Fades that reach from side to side of an object, as new ones do.
#pragma once

#include <functional>

#include "document/node.h"

// A straight fade keeps its angle, a round one its shape.
void cover(Gradient& fade, const Rect& box);

// Runs a change of an object's outline or fades. Those that reached over all of the object before do so afterwards.
void change_covered(const Node& node, Appearance& look, const std::function<void()>& change);
// The same for the words of a text; nothing happens to other objects.
void change_text(Node& node, const std::function<void(TextObject&)>& change);
