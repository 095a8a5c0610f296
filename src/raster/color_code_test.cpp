#include "raster/color_code.h"

#include <gtest/gtest.h>

#include <limits>

TEST(ColorCode, RoundsAndLimitsComponents) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    const struct {
        Color color;
        const char* text;
        std::uint32_t packed;
    } cases[] = {
        {{1, 0.5f, 0, 1}, "#ff8000", 0xff0080ff},
        {{0, 0, 0, 0}, "#00000000", 0},
        {{1.2f, -0.1f, 0.25f, 0.5f}, "#ff004080", 0x804000ff},
        {{0, 0, 0, 0.999f}, "#000000", 0xff000000},
        {{nan, 0, 0, 0.998f}, "#000000fe", 0xfe000000},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(color_to_hex(c.color), c.text);
        EXPECT_EQ(color_to_packed_rgba(c.color), c.packed) << c.text;
    }
}
