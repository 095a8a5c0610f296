// Pixels to picture files.
#pragma once

#include <string>

#include "pictures/decode.h"

Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch = 0);
