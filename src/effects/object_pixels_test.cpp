#include "effects/object_pixels.h"

#include <gtest/gtest.h>

#include "document/create.h"

namespace {

Node square(double side) {
    Appearance look;
    look.items.push_back(Fill{Solid{{1, 0.2f, 0, 1}}});
    return {.kind = ShapeObject{RectShape{{0, 0, side, side}, {}}, look}};
}

TEST(ObjectPixels, ShowTheObjectAloneWithRoomAround) {
    const Document source = new_default_document();
    Node node = square(10);
    node.visible = false;
    node.opacity = 0.1f;
    node.transform = translation({500, 0});
    const auto drawn = render_node_alone(node, 3, {.source = source, .scale = 2});
    ASSERT_TRUE(drawn);
    EXPECT_EQ(drawn->rect, (Rect{-4, -4, 14, 14}));
    EXPECT_EQ(drawn->pixels.width, 36);
    EXPECT_EQ(drawn->pixels.px[0], 0u);
    EXPECT_EQ(drawn->pixels.px[18 * 36 + 18], 0xffff3300);
}

TEST(ObjectPixels, LargeObjectsGetFewer) {
    const Document source = new_default_document();
    const auto drawn = render_node_alone(square(10'000), 0, {.source = source, .scale = 4, .most_pixels = 1e6});
    ASSERT_TRUE(drawn);
    EXPECT_NEAR(drawn->scale, 0.1, 0.001);
    EXPECT_FALSE(render_node_alone({.kind = Group()}, 0, {.source = source}));
}

}  // namespace
