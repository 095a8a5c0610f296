// Pictures to paint with.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace raster {

// Never changes once made, so that threads can share it.
class Picture {
public:
    // Premultiplied pixels, bytes in the order B, G, R, A, row by row.
    Picture(int width, int height, std::vector<std::uint32_t> px);
    // From bytes in the order R, G, B, A that are not premultiplied, as picture files have them.
    static std::shared_ptr<const Picture> from_rgba(int width, int height, std::span<const std::uint8_t> rgba);

    struct Pixels {
        int width = 0, height = 0;
        std::vector<std::uint32_t> px;
    };
    int width() const { return halves_[0].width; }
    int height() const { return halves_[0].height; }
    bool is_opaque() const { return opaque_; }
    // The picture halved so many times, as far as that goes. Made on first use.
    const Pixels& halved(int times) const;

private:
    static constexpr int most_halves = 15;
    mutable std::array<Pixels, most_halves> halves_;
    mutable std::array<std::once_flag, most_halves> made_;
    bool opaque_ = true;
};

}  // namespace raster
