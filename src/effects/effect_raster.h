// An object alone as pixels: for the effects that work on them, and to become a picture.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "render/region.h"

// Row by row, the channels of a pixel side by side.
struct FloatImage {
    std::size_t width = 0, height = 0, channels = 4;
    std::vector<float> values;
};

struct EffectRaster {
    FloatImage image;  // premultiplied red, green, blue and alpha, from 0 to 1
    Rect rect;         // that it covers, in the object's own coordinates
    double scale = 1;  // pixels a point
};

struct ObjectPixels {
    raster::Picture::Pixels pixels;
    Rect rect;  // that they cover, in the object's own coordinates
    double scale = 1;
};

struct RasterRequest {
    const Document& source;  // has the symbols, patterns and pictures that the object shows
    double scale = 1;        // wanted; large objects get fewer pixels
    double most_pixels = 4'000'000;
};

// Without the object's own effects, transform, opacity and mask, and also when it is hidden. None when it takes no
// room.
std::optional<ObjectPixels> render_node_alone(const Node& node, double margin, const RasterRequest& request);
std::optional<EffectRaster> render_node_for_effect(const Node& node, double margin, const RasterRequest& request);
