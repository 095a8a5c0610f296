/*
 * Shrinks a picture by a power of two while its rows come in one at a time. add sums each pixel
 * into the square it falls in, and finish_row turns the sums into one output row when a square is
 * full or the last row is in. take belongs after that last row.
 */
#include "pictures/halved_rows.h"

#include <algorithm>

// Rounds up, for sides from 1: 50 halved twice is (49 >> 2) + 1 = 13.
static std::uint32_t halved(std::uint32_t side, int times) { return ((side - 1) >> times) + 1; }

DecodedImage halved(DecodedImage image, int times) {
    if (times <= 0) return image;
    HalvedRows rows(image.width, image.height, times);
    for (std::uint32_t y = 0; y != image.height; ++y) rows.add(&image.rgba[std::size_t{4} * image.width * y]);
    DecodedImage smaller = rows.take();
    smaller.is_cut = image.is_cut;
    return smaller;
}

HalvedRows::HalvedRows(std::uint32_t width, std::uint32_t height, int times)
    : width_(width), height_(height), times_(times), image_{halved(width, times), halved(height, times), {}} {
    sums_.resize(std::size_t{4} * image_.width);
    image_.rgba.reserve(std::size_t{4} * image_.width * image_.height);
}

void HalvedRows::add(const std::uint8_t* rgba) {
    for (std::uint32_t x = 0; x != width_; ++x, rgba += 4) {
        std::uint64_t* sum = &sums_[std::size_t{4} * (x >> times_)];
        for (int channel = 0; channel != 3; ++channel) sum[channel] += std::uint32_t{rgba[channel]} * rgba[3];
        sum[3] += rgba[3];
    }
    if (++added_ == height_ || added_ % (1u << times_) == 0) finish_row();
}

void HalvedRows::finish_row() {
    // Squares at the lower and right edges may be smaller: of 37 rows in squares of 4, the last
    // has 36 % 4 + 1 = 1.
    const std::uint32_t square = 1u << times_, rows = (added_ - 1) % square + 1;
    for (std::uint32_t x = 0; x != image_.width; ++x) {
        const std::uint64_t* sum = &sums_[std::size_t{4} * x];
        const std::uint64_t pixels = std::uint64_t{rows} * std::min(square, width_ - x * square);
        // Colors were weighted by alpha, so transparent pixels do not tint the mean.
        for (int channel = 0; channel != 3; ++channel)
            image_.rgba.push_back(static_cast<std::uint8_t>(sum[3] ? (sum[channel] + sum[3] / 2) / sum[3] : 0));
        image_.rgba.push_back(static_cast<std::uint8_t>((sum[3] + pixels / 2) / pixels));
    }
    std::ranges::fill(sums_, 0);
}
