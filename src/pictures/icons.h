// Icon files: the same picture in several sizes.
#pragma once

#include <cstdint>
#include <span>
#include <string>

struct IconImage {
    std::uint32_t size = 0;  // of its sides, in pixels
    std::string png;
};

std::string write_ico(std::span<const IconImage> images);
// From 16 to 1024 pixels, by powers of two; others are left out.
std::string write_icns(std::span<const IconImage> images);
