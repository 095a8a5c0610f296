/*
 * Opens small views in a headless window and checks the pixels that come out, or how many of them
 * were repainted. The first test compares one telling pixel per view with a tolerance, the second
 * looks along a whole row for blended colours, and the third adds up the areas reported as
 * changed. The last needs no window: it checks that the keys made from a font and a letter do not
 * collide.
 */
#include <gtest/gtest.h>

#include <unordered_set>

#include "gui/platform/headless.h"
#include "gui/test/described.h"
#include "gui/window/window_parts.h"

using namespace gui;

namespace {

// The red, green and blue of a pixel, as 0xrrggbb.
std::uint32_t pixel(Stage& t, int x, int y) {
    const raster::Pixmap pixels = t.window().parts().surface.pixels();
    return pixels.px[y * pixels.stride + x] & 0xffffff;
}

constexpr Hsla red{0, 1, 0.5f, 1}, blue{2 / 3.f, 1, 0.5f, 1};

}  // namespace

TEST(Paint, BoxesBordersClipsAndLayers) {
    // Each view fills a window of 40 by 40. For the see-through one, blue at half strength over
    // white gives 0x7f7fff; were each box faded by itself, the red below would show through and
    // give about 0x7f3fbf. The blend is probed at the middle of its last pixel, 39.5 / 40 of the
    // way, which leaves 3 of 255 red.
    const struct {
        const char* name;
        Fn<El()> view;
        int x, y;
        std::uint32_t color;
    } cases[] = {
        {"a window without a view's colour is white", [] { return row(); }, 5, 5, 0xffffff},
        {"a background", [] { return row().bg(red); }, 5, 5, 0xff0000},
        {"a border inside its box", [] { return row().bg(red).border(2, blue); }, 1, 20, 0x0000ff},
        {"and what it surrounds", [] { return row().bg(red).border(2, blue); }, 2, 20, 0xff0000},
        {"one side alone", [] { return row().border({.bottom = 1}, blue); }, 20, 39, 0x0000ff},
        {"round corners leave the corner out", [] { return row().bg(red).radius(10); }, 0, 0, 0xffffff},
        {"they cut what is inside", [] { return row().radius(10).clip().add(row().bg(red).fill()); }, 0, 0, 0xffffff},
        {"but not the middle of an edge", [] { return row().radius(10).clip().add(row().bg(red).fill()); }, 20, 0,
         0xff0000},
        {"a see-through element shows no seams of its own",
         [] { return row().opacity(0.5).bg(red).add(row().fill().bg(blue)); }, 20, 20, 0x7f7fff},
        {"a blend runs from left to right", [] { return row().bg(blend(90, red, blue)); }, 39, 20, 0x0300fc},
        {"a hidden element draws nothing", [] { return row().add(row().fill().bg(red).invisible()); }, 20, 20,
         0xffffff},
        {"a ring around a box",
         [] {
             // The box spans 10 to 30, and the ring reaches 2 further, so x = 9 lies in the ring
             // alone.
             return row().center().add(row().size(20).shadow({{blue, {}, 0, 2}}));
         },
         9, 20, 0x0000ff},
        {"a shadow leaves its box out",
         [] {
             return row().center().add(row().size(20).shadow({{black, {}, 8, 4}}));
         },
         20, 20, 0xffffff},
        {"boxes by the thousand",
         [] {
             return canvas({}, [](Rect, Painter& p) {
                 const Rect lines[] = {{3, 0, 4, 40}, {7, 0, 8, 40}};
                 p.boxes(lines, red);
             });
         },
         7, 9, 0xff0000},
        {"clips nest",
         [] {
             // The clips share only 10 to 20. The probe at 25 lies inside the second but outside
             // the first, which must still hold.
             return canvas({}, [](Rect, Painter& p) {
                 const auto a = p.clip({0, 0, 20, 40});
                 const auto b = p.clip({10, 0, 40, 40});
                 p.box({.at = {0, 0, 40, 40}, .fill = red});
             });
         },
         25, 9, 0xffffff},
    };
    for (const auto& c : cases) {
        Stage t({40, 40});
        t.open<Described>(c.view);
        const std::uint32_t found = pixel(t, c.x, c.y);
        // Channels are compared one by one, since a small rounding difference in red would be a
        // huge one in the whole number.
        for (int shift : {0, 8, 16})
            EXPECT_NEAR(int(found >> shift & 255), int(c.color >> shift & 255), 2)
                << c.name << std::hex << " gave " << found;
    }
}

TEST(Paint, EdgesAreSharpAtEveryScale) {
    for (const double scale : {1.0, 1.25, 1.5, 2.0, 3.0}) {
        Stage t({50, 20}, scale);
        t.open<Described>([] {
            // The edges lie at 7, 16 and 25, which at scale 1.25 are 8.75, 20 and 31.25. Unless
            // they are moved to whole pixels, mixed colours appear there and are counted below.
            return row().items(Start).pad(7).add(
                row().size(9, 5).shrink(0).bg(red), row().size(9, 5).shrink(0).bg(blue));
        });
        int between = 0;
        for (int x = 0; x < static_cast<int>(50 * scale); ++x) {
            const std::uint32_t color = pixel(t, x, static_cast<int>(9 * scale));
            between += color != 0xffffff && color != 0xff0000 && color != 0x0000ff;
        }
        EXPECT_EQ(between, 0) << "at scale " << scale;
    }
}

TEST(Paint, HoveringRepaintsOneControl) {
    Stage t({800, 600});
    t.open<Described>([] {
        return row().wrap().items(Start).gap(10).each(std::views::iota(0, 60), [](int i) {
            return row().id({"b", i}).size(70, 30).shrink(0).center().hover(look().bg(red)).add("Button");
        });
    });
    t.hover("b#20");
    int pixels = 0;
    for (const PixelRect& changed : t.platform().windows[0]->changed) pixels += changed.width() * changed.height();
    EXPECT_GT(pixels, 0);
    // A button has 2,100 pixels. The limit of 12,288 allows for some surroundings, but is far
    // below the window's 480,000.
    EXPECT_LE(pixels, 4 * 3 * 32 * 32);
}

// Takes 256 addresses, 16 bytes apart, with 600 letters each. The set drops duplicates, so two
// pairs with the same key would make it smaller than the product.
TEST(Paint, LettersOfFontsThatLieCloseTogetherAreToldApart) {
    std::unordered_set<std::uint64_t> keys;
    for (std::uint64_t font = 0x5581'2345'0000; font != 0x5581'2345'1000; font += 16)
        for (std::uint64_t letter = 0; letter != 600; ++letter) keys.insert(mixed(font, letter));
    EXPECT_EQ(keys.size(), 0x1000 / 16 * 600u);
}
