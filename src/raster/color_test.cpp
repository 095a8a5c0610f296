#include "raster/color.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr Color red{1, 0, 0, 1}, blue{0, 0, 1, 1}, purple{0.5f, 0, 0.5f, 1}, black{0, 0, 0, 1};

TEST(Gradients, HaveAColorForEachOffset) {
    const float nan = std::nanf("");
    const struct {
        const char* name;
        std::vector<GradientStop> stops;
        float at;
        Color expected;
        std::size_t samples;
    } cases[] = {
        {"half way", {{0, red}, {1, blue}}, 0.5f, purple, 2},
        {"a midpoint of its own", {{0, red, 0.25f}, {1, blue}}, 0.25f, purple, 3},
        {"a midpoint as good as in the middle", {{0, red, 0.5004f}, {1, blue}}, 0.5f, purple, 2},
        {"a midpoint too near to the stop", {{0, red, 0.01f}, {1, blue}}, 0.05f, purple, 3},
        {"out of order", {{0.8f, blue}, {0.2f, red}}, 0.2f, red, 2},
        {"of two at one offset, the first", {{0, black}, {0.5f, red}, {0.5f, blue}}, 0.5f, red, 3},
        {"offsets end at 0 and 1", {{-0.3f, red}, {1.7f, blue}}, 0.5f, purple, 2},
        {"before the first", {{0.4f, red}, {1, blue}}, 0.1f, red, 2},
        {"behind the last", {{0, red}, {0.6f, blue}}, 7, blue, 2},
        {"no offset comes last", {{nan, blue}, {0, red}}, nan, blue, 2},
        {"no stops", {}, 0.5f, black, 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(gradient_color_samples(c.stops).size(), c.samples) << c.name;
        Color found = sample_gradient(c.stops, c.at);
        EXPECT_NEAR(found.r, c.expected.r, 1e-6) << c.name;
        EXPECT_NEAR(found.b, c.expected.b, 1e-6) << c.name;
    }
}

}  // namespace
