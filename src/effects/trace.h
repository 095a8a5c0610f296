// Pixels become shapes: one for each color of a picture.
#pragma once

#include <memory>

#include "document/commands/trace.h"
#include "pictures/decode.h"
#include "raster/picture.h"

enum class TraceMode : std::uint8_t { black_white, grey, color };

struct TraceOptions {
    double threshold = 128;  // 0 to 255: in black and white, what is at least as light is white
    double colors = 6;       // or greys: 2 to 64, and 16 greys at most
    double detail = 60;      // 0 to 100: how small a thing may be and still show
    double smooth = 50;      // 0 to 100; below 1 there are only straight lines
    double specks = 16;      // areas of fewer cells go to a neighbour
    TraceMode mode = TraceMode::color;
    bool leave_out_white = false;
    bool outlines_only = false;  // areas lie side by side; else each also fills what lies on it, so that no gap shows

    bool operator==(const TraceOptions&) const = default;
};

// Whether a picture is colored: more than a grey one is by a scan's tint and noise.
bool has_colors(const DecodedImage& image);

// The result is measured in cells: pixels, or larger squares where the picture has more pixels than the detail asks
// for.
TracedImage trace_image(const DecodedImage& image, const TraceOptions& options);

struct TracePreview {
    TracedImage trace;
    std::shared_ptr<const raster::Picture> picture;  // on white, 260 pixels long; null when there is nothing to show
};
// For a thread of its own.
TracePreview run_trace_job(const DecodedImage& image, const TraceOptions& options);
