// Picture files to pixels.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/result.h"

// Eight bits a channel in the order R, G, B, A, not premultiplied, row by row.
struct DecodedImage {
    std::uint32_t width = 0, height = 0;
    std::vector<std::uint8_t> rgba;
};

inline constexpr std::uint32_t longest_picture_side = 16384;
inline constexpr std::uint64_t most_picture_bytes = std::uint64_t{1} << 30;

struct PictureSize {
    std::uint32_t width = 0, height = 0;
};

// The format is found by the first bytes. Pixels are as stored: cameras may have meant them turned.
Result<DecodedImage> decode_image(std::string_view bytes);
Result<PictureSize> picture_size(std::string_view bytes);  // without decoding
