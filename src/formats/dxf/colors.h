// The numbered colors of DXF files.
#pragma once

#include <optional>

#include "raster/color.h"

std::optional<Color> aci_color(int index);  // none: the layer's or the block's
int nearest_aci(const Color& color);        // of the first nine
