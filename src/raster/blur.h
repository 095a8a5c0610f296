// Gauss blur, with nothing around the pixels. A wide blur hides all details: draw the picture coarsely before, and it
// costs little.
#pragma once

#include "raster/canvas.h"
#include "raster/picture.h"

namespace raster {

// How far pixels are spread, in pixels: the standard deviation of the curve.
void blur(Picture::Pixels& picture, double spread);
void blur(Mask& coverage, double spread);

}  // namespace raster
