// Picture files to pixels.
#pragma once

#include <cstdint>
#include <new>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Eight bits a channel in the order R, G, B, A, not premultiplied, row by row.
struct DecodedImage {
    std::uint32_t width = 0, height = 0;
    std::vector<std::uint8_t> rgba;
    bool is_cut = false;  // a photo whose file ends too early; what it lacks is grey
};

// Of files that are read as well as of those that are written. Other programs open no longer ones, and one row takes
// memory too.
inline constexpr std::uint32_t longest_picture_side = 1'000'000;
inline constexpr std::uint64_t most_picture_pixels = 400'000'000;

struct PictureSize {
    std::uint32_t width = 0, height = 0;
};

// Failures of sound pictures.
namespace picture_error {
Error too_large();
Error no_memory();
}  // namespace picture_error

// For whatever takes as much memory as a picture claims to need.
template <class Work>
auto within_memory(Work work) -> decltype(work()) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return fail(picture_error::no_memory());
    }
}

// The format is found by the first bytes. Pixels are as stored: cameras may have meant them turned.
Result<DecodedImage> decode_image(std::string_view bytes);
// The same for places where it is small, with its sides halved so many times. PNG and JPEG pictures are never whole in
// memory then.
Result<DecodedImage> decode_image(std::string_view bytes, int halvings);
std::uint64_t memory_to_decode(std::string_view bytes, int halvings);  // in bytes, about
Result<PictureSize> picture_size(std::string_view bytes);              // without decoding
// Of a picture whose stored colors are others than those of screens (sRGB), which it is decoded to. Mostly empty.
std::string color_profile(std::string_view bytes);
