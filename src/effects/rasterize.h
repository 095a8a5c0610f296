// Objects become pictures of themselves.
#pragma once

#include <span>

#include "base/progress.h"
#include "document/node.h"

enum class Backdrop : bool { clear, white };

// In their places, as they look with their effects. Objects that take no room stay.
void rasterize_objects(Document& document, std::span<const Id> ids, double pixels_per_point, Backdrop backdrop,
                       Progress& progress);

// Pictures that effects drew become data, which files need. Soft ones are enlarged first, as not every program does
// that smoothly.
void store_pictures(Document& document, double pixels_per_point);
