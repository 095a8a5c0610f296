// Objects become pictures of themselves.
#pragma once

#include <span>

#include "document/node.h"

// In their places, as they look with their effects. Objects that take no room stay.
void rasterize_objects(Document& document, std::span<const Id> ids, double pixels_per_point);
