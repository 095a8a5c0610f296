// Any part of a drawing as pixels. Live effects must have become plain objects before.
#pragma once

#include <cmath>
#include <expected>
#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

#include "document/node.h"
#include "pictures/decode.h"
#include "raster/canvas.h"
#include "raster/picture.h"

struct RenderOptions {
    std::optional<Color> background;
    bool outline = false;  // thin lines instead of paint
    bool artboards = false;
    bool hide_templates = false;
    bool on_paper = false;      // clear pixels stand for white, which colors blend with
    std::vector<Id> lit;        // an isolated group and what holds it, outermost first: all else is faint
    std::stop_token stop = {};  // then what is left to draw is left out
};

// Draws over what the target holds.
void render(const Document& document, const Transform& to_pixels, raster::Pixmap target, const RenderOptions& options);

struct RenderError {
    enum class Kind : std::uint8_t { empty, too_large } kind = Kind::empty;
    std::uint64_t width = 0, height = 0;  // that were asked for

    std::string text() const;
};
inline constexpr int longest_render_side = 16384;
// What only rounding added to a length gets no pixel. The round ends of strokes reach a little too far.
inline double pixels_along(double length, double scale) { return std::ceil(length * scale - 1e-4); }

// A rectangle of the page, with so many pixels to the point. Premultiplied, bytes in the order B, G, R, A.
std::expected<raster::Picture::Pixels, RenderError> render_region(
    const Document& document, const Rect& region, double scale, const RenderOptions& options);

// As picture files want it: bytes in the order R, G, B, A, not premultiplied.
DecodedImage straight_rgba(const raster::Picture::Pixels& pixels);
void copy_straight_rgba(std::span<const std::uint32_t> pixels, std::uint8_t* to);
