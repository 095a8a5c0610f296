// Any part of a drawing as a picture for a file. It may be larger than one canvas: threads draw parts of it.
#pragma once

#include <optional>

#include "document/node.h"
#include "pictures/encode.h"

struct RegionImageOptions {
    double scale = 1;  // pixels to the point
    std::optional<Color> background = {};
    bool on_paper = false;  // without a background, colors blend with white as in the window, which stays clear
    // Pages in millimetres end within a pixel, which gets their ground all over.
    bool fills = false;
};
// Without template layers and the colors of artboards. Live effects must have become plain objects before.
Result<DecodedImage> render_region_image(
    const Document& document, const Rect& region, const RegionImageOptions& options);
// The same, drawn when its rows are asked for. The document must live until then.
Result<PictureRows> region_rows(const Document& document, const Rect& region, const RegionImageOptions& options);
