// An object alone as pixels: for the effects that work on them, and to become a picture.
#pragma once

#include <optional>

#include "render/region.h"

struct ObjectPixels {
    raster::Picture::Pixels pixels;
    Rect rect;  // that they cover, in the object's own coordinates
    double scale = 1;
};

struct RasterRequest {
    const Document& source;  // has the symbols, patterns and pictures that the object shows
    double scale = 1;        // wanted; large objects get fewer pixels
    double most_pixels = 4'000'000;
    std::int64_t* drawing_time_left = nullptr;  // null: it may take as long as it does
};

// Without the object's own effects, transform, opacity and mask, and also when it is hidden. None when it takes no
// room, or more time than is left.
std::optional<ObjectPixels> render_node_alone(const Node& node, double margin, const RasterRequest& request);
