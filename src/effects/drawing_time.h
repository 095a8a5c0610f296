// How long objects take to draw, known without drawing them.
#pragma once

#include "document/node.h"

// Takes about so many nanoseconds from what is left; false when that was too little. `scale` is in pixels to the point
// of the coordinates that the object stands in.
bool take_drawing_time(const Document& source, const Shared<Node>& object, double scale, std::int64_t& left);
