// The numbered colours of DXF files.
#pragma once

#include <optional>

#include "raster/color.h"

std::optional<Color> aci_colour(int index);  // none: the layer's or the block's
int nearest_aci(const Color& colour);        // of the first nine
