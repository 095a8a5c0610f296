// The picture formats, each in its own file. Sizes are checked before any memory is taken.
#pragma once

#include "pictures/decode.h"

struct PictureFormat {
    const char* mime;
    bool (*matches)(std::string_view bytes);
    Result<PictureSize> (*size)(std::string_view bytes);
    Result<DecodedImage> (*decode)(std::string_view bytes);
};

extern const PictureFormat png_format, jpeg_format, webp_format;
