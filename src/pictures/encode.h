// Pixels to picture files.
#pragma once

#include <array>
#include <functional>
#include <span>
#include <string>

#include "pictures/decode.h"

// A picture that is drawn while it is written, so that it is never in memory as a whole.
struct PictureRows {
    std::uint32_t width = 0, height = 0;
    // Gives the rows from the first up to the last, as a decoded image has them. Threads ask for different ones.
    std::function<void(std::uint32_t first, std::uint32_t last, std::uint8_t* rgba)> draw;
};

Result<std::string> encode_png(const PictureRows& picture, double pixels_per_inch = 0);
Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch = 0);

using Rgba = std::array<std::uint8_t, 4>;

// A picture of few colors, which stays small.
struct PaletteImage {
    std::uint32_t width = 0, height = 0;
    std::size_t bits = 1;   // a pixel: 1, 2, 4 or 8
    std::string_view rows;  // each begins with a byte of its own
    std::span<const Rgba> colors;
};
Result<std::string> encode_png(const PaletteImage& image);
// Leaves the alpha channel out. The quality goes from 1 to 100.
Result<std::string> encode_jpeg(const DecodedImage& image, int quality);
// Without losing anything.
Result<std::string> encode_webp(const DecodedImage& image);
Result<std::string> encode_tiff(const DecodedImage& image);
