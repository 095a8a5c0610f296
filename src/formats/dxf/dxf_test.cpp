#include <gtest/gtest.h>

#include "document/create.h"
#include "formats/dxf/colors.h"
#include "formats/dxf/write.h"
#include "formats/export.h"

TEST(Dxf, ColoursAreNumbered) {
    EXPECT_EQ(aci_colour(21), (Color{0.6f, 0.15f, 0, 1}));
    EXPECT_EQ(aci_colour(249)->b, 0.15f);
    EXPECT_FALSE(aci_colour(256));
    const struct {
        Color color;
        int index;
    } cases[] = {{{1, 1, 1, 1}, 9}, {{0.9f, 0.1f, 0.1f, 1}, 1}, {{0.25f, 0.25f, 0.25f, 1}, 7}, {{1, 0.5f, 0, 1}, 1}};
    for (const auto& c : cases) EXPECT_EQ(nearest_aci(c.color), c.index);
}

TEST(Dxf, OutlinesAreWrittenInMillimetres) {
    Document document = new_default_document();
    document.layers.edit(0).edit().name = "Cut: outer/inner";
    const Appearance red{{Fill{.paint = Solid{{1, 0, 0, 1}}}}};
    add_to_layer(document, 0, {.kind = ShapeObject{RectShape{{72, 72, 144, 144}, {}}, red}});
    add_to_layer(document, 0, {.kind = ShapeObject{EllipseShape{{0, 0, 72, 72}, {}}, red}});
    const std::string file = *write_dxf({document, document, {}, {}, {}, nullptr});
    for (const char* text : {"\r\nCut_ outer_inner\r\n", "LWPOLYLINE", " 90\r\n     4\r\n",
                             " 10\r\n25.4\r\n 20\r\n254.0\r\n", "SPLINE", " 72\r\n    17\r\n 73\r\n    13\r\n"})
        EXPECT_TRUE(file.contains(text)) << text;
}
