// HEIF pictures, as telephones take them.
#pragma once

#include "pictures/raster_image.h"

// Of a file with "ftyp" at its fifth byte: whether it is a picture of this kind.
bool is_heif_brand(std::string_view bytes);
// Upright, in 16 bits.
Result<RasterImage> read_heif(std::string_view bytes, const DecodeLimits& limits);
