// Pixels to picture files.
#pragma once

#include <string>

#include "pictures/decode.h"

Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch = 0);
// Leaves the alpha channel out. The quality goes from 1 to 100.
Result<std::string> encode_jpeg(const DecodedImage& image, int quality);
// Without losing anything.
Result<std::string> encode_webp(const DecodedImage& image);
Result<std::string> encode_tiff(const DecodedImage& image);
