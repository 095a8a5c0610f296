// How a camera was held: what picture files say about turning their pixels upright.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pictures/decode.h"
#include "pictures/raster_image.h"

// As EXIF numbers them: 1 upright, 2 mirrored, 3 turned by 180°, 4 upside down, 5 transposed, 6 needs a quarter turn
// clockwise, 7 transversed, 8 needs a quarter turn counter-clockwise.
using Orientation = int;

// Of an EXIF block, with or without "Exif" and two zeros in front. None: it does not say.
std::optional<Orientation> read_exif(std::string_view exif);
std::string reset_exif_orientation(std::string_view exif);
RasterImage upright(RasterImage stored, Orientation orientation);
DecodedImage upright(DecodedImage stored, Orientation orientation);

// Of a JPEG file.
RasterMetadata jpeg_metadata(std::string_view file);
// The same; 1 for all others.
Orientation picture_orientation(std::string_view file);
std::string reset_picture_orientation(std::string file);
