// Gauss blur, with nothing around the pixels. Wide blurs are cheap where the picture is drawn coarsely before: it need
// not be finer than it will still show.
#pragma once

#include "raster/canvas.h"
#include "raster/picture.h"

namespace raster {

// How far pixels are spread, in pixels: the standard deviation of the curve.
void blur(Picture::Pixels& picture, double spread);
void blur(Mask& coverage, double spread);

}  // namespace raster
