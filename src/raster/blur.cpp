#include "raster/blur.h"

#include <algorithm>
#include <cmath>

#include "raster/rows.h"

namespace raster {
namespace {

constexpr double least_spread = 0.3, most_spread = 64;
constexpr int spare = 64;  // values that the rows may read and write behind their ends

// Bytes become 15 bits, so that two of them add up in 16.
constexpr int unit = 128;

// The weight of the middle and of the neighbours on either side, in 65536ths.
std::vector<std::uint16_t> weights(double spread) {
    std::vector<double> curve;
    double sum = 0;
    for (int i = 0; i <= std::ceil(3 * spread); ++i) {
        curve.push_back(std::exp(-i * i / (2 * spread * spread)));
        sum += i ? 2 * curve.back() : curve.back();
    }
    std::vector<std::uint16_t> weights(curve.size());
    long rest = 65536;
    for (std::size_t i = curve.size(); --i != 0;) {
        weights[i] = static_cast<std::uint16_t>(std::lround(curve[i] / sum * 65536));
        rest -= 2 * weights[i];
    }
    weights[0] = static_cast<std::uint16_t>(rest);
    return weights;
}

// Sideways and downwards are the same sum, of neighbours that lie one pixel or one row apart.
void blur(std::uint8_t* bytes, int width, int height, int channels, double spread) {
    if (!(spread >= least_spread) || width <= 0 || height <= 0) return;
    const std::vector<std::uint16_t> weights = raster::weights(std::min(spread, most_spread));
    const int reach = static_cast<int>(weights.size()) - 1, length = width * channels;
    const auto row = [&](auto* of, int y) { return of + static_cast<std::ptrdiff_t>(y) * length; };
    // Each product was rounded down.
    const int lost = unit / 2 + reach;

    std::vector<std::uint16_t> wide(static_cast<std::size_t>(length + 2 * reach * channels + spare));
    std::vector<std::uint16_t> across(static_cast<std::size_t>(length) * (height + 2 * reach) + spare);
    std::uint16_t* const middle = wide.data() + reach * channels;
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* from = row(bytes, y);
        for (int i = 0; i < length; ++i) middle[i] = static_cast<std::uint16_t>(from[i] * unit);
        // What is written behind the row is overwritten by the next one, and cleared behind the last.
        rows().weigh(row(across.data(), y + reach), middle, channels, weights.data(), reach, length);
    }
    std::fill(row(across.data(), height + reach), across.data() + across.size(), std::uint16_t{});
    for (int y = 0; y < height; ++y) {
        rows().weigh(wide.data(), row(across.data(), y + reach), length, weights.data(), reach, length);
        std::uint8_t* to = row(bytes, y);
        for (int i = 0; i < length; ++i) to[i] = static_cast<std::uint8_t>(std::min((wide[i] + lost) / unit, 255));
    }
}

}  // namespace

void blur(Picture::Pixels& picture, double spread) {
    blur(reinterpret_cast<std::uint8_t*>(picture.px.data()), picture.width, picture.height, 4, spread);
}

void blur(Mask& coverage, double spread) { blur(coverage.a.data(), coverage.width, coverage.height, 1, spread); }

}  // namespace raster
