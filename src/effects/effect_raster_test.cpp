#include "effects/effect_raster.h"

#include <gtest/gtest.h>

#include "document/create.h"

namespace {

Node square(double side) {
    Appearance look;
    look.items.push_back(Fill{Solid{{1, 0.2f, 0, 1}}});
    return {.kind = ShapeObject{RectShape{{0, 0, side, side}, {}}, look}};
}

TEST(EffectRaster, ShowsTheObjectAloneWithRoomAround) {
    const Document source = new_default_document();
    Node node = square(10);
    node.visible = false;
    node.opacity = 0.1f;
    node.transform = translation({500, 0});
    const auto raster = render_node_for_effect(node, 3, {.source = source, .scale = 2});
    ASSERT_TRUE(raster);
    EXPECT_EQ(raster->rect, (Rect{-4, -4, 14, 14}));
    EXPECT_EQ(raster->image.width, 36);
    const auto pixel = [&](std::size_t x, std::size_t y) { return &raster->image.values[(y * 36 + x) * 4]; };
    EXPECT_EQ(pixel(0, 0)[3], 0);
    EXPECT_EQ(pixel(18, 18)[0], 1);
    EXPECT_NEAR(pixel(18, 18)[1], 0.2, 1e-6);
    EXPECT_EQ(pixel(18, 18)[3], 1);
}

TEST(EffectRaster, LargeObjectsGetFewerPixels) {
    const Document source = new_default_document();
    const auto raster = render_node_for_effect(square(10'000), 0, {.source = source, .scale = 4, .most_pixels = 1e6});
    ASSERT_TRUE(raster);
    EXPECT_NEAR(raster->scale, 0.1, 0.001);
    EXPECT_FALSE(render_node_for_effect({.kind = Group()}, 0, {.source = source}));
}

}  // namespace
