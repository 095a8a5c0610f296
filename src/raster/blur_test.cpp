#include "raster/blur.h"

#include <gtest/gtest.h>

#include <cmath>

namespace raster {
namespace {

constexpr int side = 60;

// A block, its corner cut, that reaches the edge of the picture on one side.
double block(int x, int y) { return x >= 0 && x < 30 && y >= 20 && y < 40 && x + y > 30 ? 255 : 0; }

double blurred_block(int at_x, int at_y, double spread) {
    double sum = 0, weights = 0;
    const int reach = static_cast<int>(5 * spread) + 1;
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x) {
            const double weight = std::exp(-(x * x + y * y) / (2 * spread * spread));
            weights += weight;
            sum += weight * block(at_x + x, at_y + y);
        }
    return sum / weights;
}

TEST(Blur, FollowsTheGaussCurve) {
    for (const double spread : {0.5, 1.0, 2.3, 4.0}) {
        Mask mask{0, 0, side, side, std::vector<std::uint8_t>(side * side)};
        Picture::Pixels picture{side, side, std::vector<std::uint32_t>(side * side)};
        for (int y = 0; y != side; ++y)
            for (int x = 0; x != side; ++x) {
                mask.a[y * side + x] = static_cast<std::uint8_t>(block(x, y));
                picture.px[y * side + x] = block(x, y) > 0 ? 0xff8000ff : 0;
            }
        blur(mask, spread);
        blur(picture, spread);
        double worst = 0;
        for (int y = 0; y != side; ++y)
            for (int x = 0; x != side; ++x) {
                const double wanted = blurred_block(x, y, spread);
                const std::uint32_t px = picture.px[y * side + x];
                worst = std::max({worst, std::abs(mask.a[y * side + x] - wanted), std::abs((px >> 24) - wanted),
                                  std::abs((px >> 16 & 255) - wanted * 128 / 255), double(px >> 8 & 255),
                                  std::abs((px & 255) - wanted)});
            }
        EXPECT_LE(worst, 2) << spread;
    }
}

TEST(Blur, TooLittleChangesNothing) {
    Mask dot{0, 0, 3, 1, {0, 255, 0}};
    blur(dot, 0.2);
    EXPECT_EQ(dot.a, (std::vector<std::uint8_t>{0, 255, 0}));
    Mask none;
    blur(none, 4);
}

}  // namespace
}  // namespace raster
