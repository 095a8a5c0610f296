// Any part of a drawing as a picture for a file. It may be larger than one canvas: threads draw parts of it.
#pragma once

#include <memory>
#include <optional>

#include "document/node.h"
#include "pictures/encode.h"

class PictureCache;

struct RegionImageOptions {
    double scale = 1;  // pixels to the point
    std::optional<Color> background = {};
    std::shared_ptr<PictureCache> pictures = {};  // none: pictures are decoded for this time alone
};
// Without template layers and the colours of artboards. Live effects must have become plain objects before.
Result<DecodedImage> render_region_image(const Document& document, const Rect& region,
                                         const RegionImageOptions& options);
// The same, drawn when its rows are asked for. The document must live until then.
Result<PictureRows> region_rows(const Document& document, const Rect& region, const RegionImageOptions& options);
