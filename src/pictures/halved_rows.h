// Large pictures for places where they are small: never whole in memory.
#pragma once

#include "pictures/decode.h"

DecodedImage halved(DecodedImage image, int times);

// Takes the rows of a picture one by one and halves it so many times: each pixel becomes the mean of a square of them.
class HalvedRows {
public:
    HalvedRows(std::uint32_t width, std::uint32_t height, int times);

    void add(const std::uint8_t* rgba);
    DecodedImage take() { return std::move(image_); }

private:
    void finish_row();

    const std::uint32_t width_, height_;
    const int times_;
    std::uint32_t added_ = 0;
    std::vector<std::uint64_t> sums_;  // of each square: colors by their alpha, and alphas
    DecodedImage image_;
};
