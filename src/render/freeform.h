// Freeform gradients: colors that spread from points.
#pragma once

#include <memory>

#include "document/paint.h"
#include "raster/picture.h"

// The gradient over a box of the object, as a picture to stretch over it.
std::shared_ptr<const raster::Picture> freeform_picture(
    const FreeformGradient& gradient, const Rect& box, int width, int height);
