// Photoshop documents, small and large: the flattened picture that they keep behind their layers.
#pragma once

#include <span>

#include "pictures/raster_image.h"

Result<PictureFile> read_psd(std::string_view bytes, const DecodeLimits& limits);

struct PsdResource {
    std::uint32_t id = 0;
    std::string_view data;
};
// Those larger than `most` are left out.
Result<std::vector<PsdResource>> read_psd_resources(std::string_view section, std::uint64_t most);

struct PsdHeader {
    bool large = false;
    std::uint32_t channels = 0, width = 0, height = 0, depth = 0, mode = 0;

    PixelModel model() const;
    std::size_t row_size() const { return std::size_t{width} * (depth / 8); }
};
struct PsdLayers {
    std::size_t count = 0;
    bool merged_alpha = false;  // the first channel behind the colors is how much of them is seen
};
// From the last section of the file.
Result<RasterImage> read_psd_merged_image(
    const PsdHeader& header, const PsdLayers& layers, std::string_view section, std::uint64_t most_bytes);
