// The picture formats, each in its own file. Sizes are checked before any memory is taken.
#pragma once

#include "pictures/decode.h"

struct PictureFormat {
    const char* mime;
    std::uint64_t most_pixels_a_byte;  // that the format can pack: a file that claims more has lost its end, or lies
    bool (*matches)(std::string_view bytes);
    Result<PictureSize> (*size)(std::string_view bytes);
    Result<DecodedImage> (*decode)(std::string_view bytes);
};

extern const PictureFormat png_format, jpeg_format, webp_format, gif_format, tiff_format, bmp_format, ico_format,
    pnm_format, hdr_format, exr_format, psd_format, heif_format;
