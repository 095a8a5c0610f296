// Picture files with all that they hold, turned upright. Where eight bits of red, green, blue and alpha are enough,
// `decode_image` is quicker.
#pragma once

#include "pictures/raster_image.h"

enum class RasterKind : std::uint8_t { png, jpeg, tiff, webp, gif, bmp, tga, open_exr, hdr, heif, psd };

struct DecodedRaster {
    RasterMetadata about;  // says that the picture is upright
    RasterImage image;
    RasterKind kind;
};

std::optional<RasterKind> raster_kind(std::string_view bytes);  // by the first bytes, which Targa pictures don't mark
Result<DecodedRaster> decode_raster(std::string_view bytes, RasterKind kind, const DecodeLimits& limits = {});
