/*
 * Checks reading, writing and shrinking of pictures through the public functions. Small files in
 * base64 stand for the formats that are read, and are reused with cuts and random changes to see
 * that bad input ends in an error at worst. Formats that can be written are tested by reading the
 * result back. Further tests cover thin colored lines, color profiles, a shortage of memory and
 * the bytes of icon files.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <fstream>
#include <random>

#include "base/base64.h"
#include "pictures/decode.h"
#include "pictures/encode.h"
#include "pictures/icons.h"
#include "pictures/profile_testing.h"

namespace {

// Three by two pixels: red, half green, blue but transparent; black, white, dark blue.
const std::vector<std::uint8_t> six_pixels = {
    255, 0, 0, 255, 0, 255, 0, 128, 0, 0, 255, 0, 0, 0, 0, 255, 255, 255, 255, 255, 10, 20, 30, 255};

// A file in base64 and what it should decode to. Where first_pixel is empty, all of six_pixels is
// expected; otherwise just the bytes listed are compared, which may cover several pixels or the
// first one alone.
struct Sample {
    const char* name;
    const char* file;
    std::uint32_t width = 3, height = 2;
    std::vector<std::uint8_t> first_pixel = {};  // empty: the six pixels
};
const Sample samples[] = {
    {"PNG",
     "iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAYAAACddGYaAAAAHUlEQVQI1wXBoQEAMAzAIHT1dG/t5xmI5AhUNW/7f0QKswTpgpYAAAAASUVORK5C"
     "YII="},
    {"PNG with 16 bits a channel",
     "iVBORw0KGgoAAAANSUhEUgAAAAMAAAACEAYAAADN5LpZAAAAI0lEQVQI12P4/5+BgYHh/38IbmiA8aDgPxxwcYmIyMn9/w8A6T8VZf+n+f4AAAAA"
     "SUVORK5CYII="},
    {"PNG with a palette, interlaced",
     "iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAMAAAHdraa+AAAAElBMVEX/////AAAA/wAAAAD///8KFB5LZ7/rAAAAAXRSTlMAQObYZgAAABJJREFU"
     "CNdjYGRgYGBiYGZhBQAAMwAQYiEASwAAAABJRU5ErkJggg==",
     3,
     2,
     {255, 0, 0, 255}},
    {"WebP",
     "UklGRkQAAABXRUJQVlA4TDgAAAAvAkAAEC8gEEiS2B91DTJpm/Sdf78jyLbpRO5veQJJG5uPJ38A7uzU2oJCthHg0L1Ap3AR/Y9jBQ=="},
    {"JPEG",
     "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAIBAQEBAQIBAQECAgICAgQDAgICAgUEBAMEBgUGBgYFBgYGBwkIBgcJBwYGCAsICQoKCgoKBggLDAsK"
     "DAkKCgr/2wBDAQICAgICAgUDAwUKBwYHCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgr/wAARCAAI"
     "AAgDAREAAhEBAxEB/8QAFAABAAAAAAAAAAAAAAAAAAAABf/EABQQAQAAAAAAAAAAAAAAAAAAAAD/xAAUAQEAAAAAAAAAAAAAAAAAAAAI/8QAFBEB"
     "AAAAAAAAAAAAAAAAAAAAAP/aAAwDAQACEQMRAD8APFc2H//Z",
     8,
     8,
     {200, 100, 50, 255}},
    {"JPEG in greys",
     "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAIBAQEBAQIBAQECAgICAgQDAgICAgUEBAMEBgUGBgYFBgYGBwkIBgcJBwYGCAsICQoKCgoKBggLDAsK"
     "DAkKCgr/wAALCAAIAAgBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAABv/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8ALv/Z",
     8,
     8,
     {118, 118, 118, 255}},
    {"JPEG in inks",
     "/9j/7gAOQWRvYmUAZAAAAAAC/9sAQwACAQEBAQECAQEBAgICAgIEAwICAgIFBAQDBAYFBgYGBQYGBgcJCAYHCQcGBggLCAkKCgoKCgYICwwLCgwJ"
     "CgoK/9sAQwECAgICAgIFAwMFCgcGBwoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoK/8AAFAgACAAIBAER"
     "AAIRAQMRAQQRAP/EABUAAQEAAAAAAAAAAAAAAAAAAAcJ/8QAFBABAAAAAAAAAAAAAAAAAAAAAP/EABUBAQEAAAAAAAAAAAAAAAAAAAgJ/8QAFBEB"
     "AAAAAAAAAAAAAAAAAAAAAP/aAA4EAQACEQMRBAAAPwADNROtSB//2Q==",
     8,
     8,
     {200, 100, 50, 255}},
    {"GIF",
     "R0lGODlhAwACAPIEAAAAAAoUHv8AAAD/AP///wAAAAAAAAAAACH5BAEAAAUALAAAAAADAAIAAAMEKFNAkQA7",
     3,
     2,
     {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 0}},
    {"TIFF",
     "SUkqACAAAAD/AAD/AP8AgAAA/wAAAAD//////"
     "woUHv8QAAABAwABAAAAAwAAAAEBAwABAAAAAgAAAAIBAwAEAAAA5gAAAAMBAwABAAAAAQAAAAYBAwABAAAAAgAAAAoBAwABAAAAAQAAABEBBAABAA"
     "AACAAAABIBAwABAAAAAQAAABUBAwABAAAABAAAABYBAwABAAAAAgAAABcBBAABAAAAGAAAABwBAwABAAAAAQAAACkBAwACAAAAAAABAD4BBQACAAA"
     "AHgEAAD8BBQAGAAAA7gAAAFIBAwABAAAAAgAAAAAAAAAIAAgACAAIAIXrUQAAAIAAw/"
     "WoAAAAAALNzEwAAAAAAc3MTAAAAIAAzcxMAAAAAAKPwvUAAAAAEDcaoAAAAAACK4cKAAAAIAA="},
    {"BMP",
     "Qk1OAAAAAAAAADYAAAAoAAAAAwAAAAIAAAABABgAAAAAABgAAAAAAAAAAAAAAAAAAAAAAAAAAAAA////HhQKAAAAAAD/f/9/////AAAA",
     3,
     2,
     {255, 0, 0, 255, 127, 255, 127, 255}},
    {"BMP in runs",
     "Qk1OAAAAAAAAAEIAAAAoAAAABAAAAAIAAAABAAgAAQAAAAwAAAAAAAAAAAAAAAMAAAAAAAAAAAAAAAAA/wD///8ABAEAAAAEAQICAQAB",
     4,
     2,
     {255, 0, 0, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 0, 0, 255}},
    {"an icon",
     "AAABAAEAAwIAAAEAIABIAAAAFgAAACgAAAADAAAABAAAAAEAIAAAAAAAGAAAAAAAAAAAAAAAAAAAAAAAAAAAAAD//////x4UCv8AAP//"
     "AP8AgP8AAAAAAAAAIAAAAA=="},
    {"a pixmap", "UDYKMyAyCjI1NQr/AAB//3////8AAAD///8KFB4=", 3, 2, {255, 0, 0, 255, 127, 255, 127, 255}},
    {"a pixmap in words",
     "UDMgIyByZWQsIHdoaXRlCjIgMSAxNQoxNSAwIDAgMTUgMTUgMTU=",
     2,
     1,
     {255, 0, 0, 255, 255, 255, 255, 255}},
    {"a bitmap", "UDQKOSAxCkCA", 9, 1, {255, 255, 255, 255, 0, 0, 0, 255}},
    {"Radiance", "Iz9SQURJQU5DRQoKLVkgMSArWCA4CgICAAiIgIhAiACIgA==", 8, 1, {188, 137, 0, 255}},
    {"OpenEXR",
     "di8xAQIAAABjaGFubmVscwBjaGxpc3QASQAAAEEAAQAAAAAAAAABAAAAAQAAAEIAAQAAAAAAAAABAAAAAQAAAEcAAQAAAAAAAAABAAAAAQAAAFIAA"
     "QAAAAAAAAABAAAAAQAAAABjb21wcmVzc2lvbgBjb21wcmVzc2lvbgABAAAAAmRhdGFXaW5kb3cAYm94MmkAEAAAAAAAAAAAAAAAAgAAAAEAAABkaX"
     "NwbGF5V2luZG93AGJveDJpABAAAAAAAAAAAAAAAAIAAAABAAAAbGluZU9yZGVyAGxpbmVPcmRlcgABAAAAAHBpeGVsQXNwZWN0UmF0aW8AZmxvYXQ"
     "ABAAAAAAAgD9zY3JlZW5XaW5kb3dDZW50ZXIAdjJmAAgAAAAAAAAAAAAAAHNjcmVlbldpbmRvd1dpZHRoAGZsb2F0AAQAAAAAAIA/"
     "AFsBAAAAAAAAewEAAAAAAAAAAAAAGAAAAAA8BDgAAAAAAAAAAAAABDgAAAA8AAAAAAEAAAAYAAAAADwAPAA8AAAAPKYiAAAAPCofAAAAPDca"},
};

TEST(Pictures, AreRead) {
    for (const Sample& sample : samples) {
        const auto image = decode_image(*from_base64(sample.file));
        ASSERT_TRUE(image) << sample.name << ": " << image.error().message;
        EXPECT_EQ(image->width, sample.width) << sample.name;
        EXPECT_EQ(image->height, sample.height) << sample.name;
        const std::vector<std::uint8_t>& expected = sample.first_pixel.empty() ? six_pixels : sample.first_pixel;
        for (std::size_t i = 0; i != expected.size(); ++i) {
            // i | 3 is the index of the alpha of the same pixel: for bytes 8 to 10 it is 11, where
            // six_pixels has 0. The alpha itself is still compared.
            if (expected[i | 3] == 0 && i % 4 != 3) continue;  // what cannot be seen may have any color
            // Lossy formats and conversions between depths may be off by a little.
            EXPECT_NEAR(image->rgba[i], expected[i], 2) << sample.name << ", byte " << i;
        }
    }
}

// Nothing but an error may come of a file that is cut off, changed or lies about its size.
TEST(Pictures, MayBeDamaged) {
    // A fixed seed gives the same changes on each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (const Sample& sample : samples) {
        const std::string file = *from_base64(sample.file);
        // Tries each shorter length, from nothing to one byte less than the whole. The results do
        // not matter, as some cut files may still be readable; the test is that the call returns.
        for (std::size_t size = 0; size < file.size(); ++size) decode_image(file.substr(0, size));
        for (int round = 0; round != 300; ++round) {
            std::string changed = file;
            // The loop runs from 0 to 3 down to 0, so it overwrites one to four bytes, possibly
            // the same one twice.
            for (int i = random() % 4; i >= 0; --i) changed[random() % changed.size()] = static_cast<char>(random());
            decode_image(changed);
        }
    }
    for (const std::string file : {"", "text", "\xff\xd8\xff\xe0"})
        EXPECT_TRUE(decode_image(file).error().message.starts_with("image: ")) << file;
    const auto bitmap = std::ranges::find(samples, std::string_view("BMP"), &Sample::name);
    for (const char bits : {0, 9, 40, 64}) {
        std::string file = *from_base64(bitmap->file);
        // The bits a pixel lie 14 bytes into the second header, which follows a first one of 14
        // bytes. None of the depths tried exists for this kind of bitmap.
        file[28] = bits;
        EXPECT_FALSE(decode_image(file)) << int(bits) << " bits a pixel";
    }
}

TEST(Pictures, AreWritten) {
    std::mt19937 random(1);
    for (const std::uint32_t width : {1u, 3u, 200u}) {
        const std::uint32_t height = 70;
        std::vector<std::uint8_t> pixels(4 * width * height);
        // Pixels take turns between a regular pattern and noise, in all four channels, so the
        // encoder meets data that packs well next to data that does not.
        for (std::size_t i = 0; i != pixels.size(); ++i)
            pixels[i] = static_cast<std::uint8_t>(i / 4 % 2 ? random() : i * height / (i % 5 + 1));
        const std::string file = *encode_png({width, height, pixels}, 144);
        EXPECT_EQ(picture_size(file)->width, width);
        // Must match to the byte, even the colors of transparent pixels.
        EXPECT_EQ(decode_image(file)->rgba, pixels);
    }
    // Pictures in other formats too, also such as take several strips.
    DecodedImage image{700, 500, std::vector<std::uint8_t>(4 * 700 * 500)};
    // Alpha is 255 throughout, so no color can get lost below it. The comparisons that follow are
    // exact, so both encoders must be lossless.
    for (std::size_t i = 0; i != image.rgba.size(); ++i)
        image.rgba[i] = static_cast<std::uint8_t>(i % 4 == 3 ? 255 : i * i / 77);
    EXPECT_EQ(decode_image(*encode_tiff(image))->rgba, image.rgba);
    EXPECT_EQ(decode_image(*encode_webp(image))->rgba, image.rgba);
    // Just 4 MB of pixels, yet refused when read because of its long side; writing it must work.
    const std::string wide = *encode_png({1'000'001, 1, std::vector<std::uint8_t>(4'000'004)});
    EXPECT_EQ(decode_image(wide).error().message, "image: the picture is too large");
}

TEST(Pictures, AreWrittenWhileTheyAreDrawn) {
    constexpr std::uint32_t width = 900, height = 700;
    std::vector<std::uint8_t> drawn(4 * width * height);
    // The encoder asks for rows first up to but not including last, and rgba points to the start
    // of first. The bytes depend on first, and so on how the encoder splits the picture; drawn
    // therefore records what was really handed over.
    const auto draw = [&](std::uint32_t first, std::uint32_t last, std::uint8_t* rgba) {
        for (std::uint32_t i = 0; i != 4 * width * (last - first); ++i)
            rgba[i] = drawn[4 * width * first + i] = static_cast<std::uint8_t>(first + i / 50);
    };
    const std::string file = *encode_png({width, height, draw});
    EXPECT_EQ(decode_image(file)->rgba, drawn);
}

// Red rises by 5 with each column, up to 245, and is the same in all rows. The mean of a square
// thus depends on its column alone and can be worked out.
TEST(Pictures, AreReadSmall) {
    DecodedImage image{50, 37, {}};
    for (std::uint32_t i = 0; i != image.width * image.height; ++i) {
        const auto light = static_cast<std::uint8_t>(i % image.width * 5);
        image.rgba.insert(image.rgba.end(), {light, 100, 0, 255});
    }
    const struct {
        const char* name;
        std::string file;
    } cases[] = {
        {"PNG", *encode_png(image)},
        {"JPEG", *encode_jpeg(image, 95)},
        {"TIFF", *encode_tiff(image)},
    };
    for (const auto& [name, file] : cases)
        for (const int times : {2, 4}) {
            const auto small = decode_image(file, times);
            ASSERT_TRUE(small) << name;
            // Sides round up: 50 / 4 gives 13 and 50 / 16 gives 4; 37 gives 10 and 3.
            ASSERT_EQ(small->width, times == 2 ? 13u : 4u) << name;
            ASSERT_EQ(small->height, times == 2 ? 10u : 3u) << name;
            ASSERT_EQ(small->rgba.size(), 4 * small->width * small->height) << name;
            const double side = 1 << times;
            // Leaves out a last column whose squares are incomplete, as their mean differs: at 4
            // pixels a side, the 13th covers just columns 48 and 49. For x = 1 the columns are 4
            // to 7, so 5 * 5.5 = 27.5 is expected.
            for (std::uint32_t x = 0; (x + 1) * side <= image.width; ++x)
                EXPECT_NEAR(small->rgba[4 * x], 5 * (x * side + (side - 1) / 2), 6) << name << ", pixel " << x;
        }
}

// As cameras store them: with half as many colors in a row as pixels.
TEST(Pictures, KeepThinRedLinesWhenReadSmall) {
    const std::string file = *from_base64(
        "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAMCAgMCAgMDAwMEAwMEBQgFBQQEBQoHBwYIDAoMDAsKCwsNDhIQDQ4RDgsLEBYQERMUFRUVDA8X"
        "GBYUGBIUFRT/2wBDAQMEBAUEBQkFBQkUDQsNFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBT/wAAR"
        "CAAIABADASEAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAABwj/xAAYEAACAwAAAAAAAAAAAAAAAAAACUeFxP/EABUBAQEAAAAAAAAAAAAA"
        "AAAAAAUH/8QAHhEAAQEJAAAAAAAAAAAAAAAAAAQBBQY1NoKEsrP/2gAMAwEAAhEDEQA/AGRo8ZWeQu8CRzBVZqVWIqQcOT1Yf//Z");
    // JPEG shrinks partly in the library and partly in HalvedRows; two and four halvings exercise
    // different shares of both.
    const auto small = decode_image(file, 2), tiny = decode_image(file, 4);
    ASSERT_TRUE(small && tiny);
    // Bytes 4 and 5 are red and green of the second pixel, which must stay pure red; byte 1 is
    // green of the first, which must stay white.
    EXPECT_GT(small->rgba[4], 240);
    EXPECT_LT(small->rgba[5], 10);
    EXPECT_GT(small->rgba[1], 250) << "white beside it";
    EXPECT_GT(tiny->rgba[0], 250) << "red and white together";
    // Red has no green, white has 255: with a quarter of the area red, the mean is 255 * 3 / 4,
    // about 191.
    EXPECT_NEAR(tiny->rgba[1], 192, 2);
}

TEST(Pictures, ShowTheColorsThatTheirProfileMeans) {
    const struct {
        Rgba stored, shown;
    } cases[] = {{{188, 44, 44}, {220, 40, 40}}, {{106, 179, 72}, {40, 180, 60}}, {{128, 128, 128}, {128, 128, 128}}};
    // Reading at full size and reading halved take different ways through a decoder, and the
    // profile must be applied in both. Gray is expected to stay as it is.
    for (const auto& c : cases)
        for (const int halvings : {0, 2}) {
            const std::string photo = adobe_photo(c.stored);
            EXPECT_FALSE(color_profile(photo).empty());
            const auto image = decode_image(photo, halvings);
            ASSERT_TRUE(image);
            for (std::size_t i = 0; i != 3; ++i) EXPECT_NEAR(image->rgba[i], c.shown[i], 2);
        }
}

TEST(Pictures, MayNeedMoreMemoryThanThereIs) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The address sanitizer ends programs that run out of memory.";
#endif
    // 4096 * 4096 pixels of 4 bytes. Drawing them strip by strip spares the test from holding the
    // whole picture itself.
    constexpr std::uint32_t side = 4096;  // 64 MB
    const auto draw = [](std::uint32_t first, std::uint32_t last, std::uint8_t* rgba) {
        std::fill_n(rgba, std::size_t{4} * side * (last - first), 255);
    };
    const std::string file = *encode_png({side, side, draw});
    rlimit before{};
    getrlimit(RLIMIT_AS, &before);
    std::size_t pages = 0;
    // The first number there is the size of the address space in pages.
    std::ifstream("/proc/self/statm") >> pages;
    // Leaves 40 MB above what is in use now: too little for the 64 MB of the whole picture, but
    // enough for the one halved 6 times, which has 64 * 64 pixels or 16 KB.
    const rlimit tight{pages * 4096 + (40 << 20), before.rlim_max};
    setrlimit(RLIMIT_AS, &tight);
    const auto whole = decode_image(file), small = decode_image(file, 6);
    // Lifted before anything is checked: a failed ASSERT leaves the function at once, and the
    // tests after it would run under the limit.
    setrlimit(RLIMIT_AS, &before);
    ASSERT_FALSE(whole);
    EXPECT_EQ(whole.error(), picture_error::no_memory());
    EXPECT_TRUE(small);
}

TEST(Pictures, BecomeIcons) {
    const IconImage images[] = {{16, "first"}, {256, "second!"}};
    const std::string ico = write_ico(images);
    // The header, two directory entries of 16 bytes, and 5 + 7 bytes of content.
    EXPECT_EQ(ico.size(), 6 + 32 + 12u);
    // The first entry begins at 6 with both sides, 16 each, and two zero bytes.
    EXPECT_EQ(ico.substr(6, 4), std::string("\x10\x10\0\0", 4));
    EXPECT_EQ(ico.substr(22, 2), std::string("\0\0", 2)) << "0 stands for 256";
    // The second entry begins at 22 and holds its offset 12 bytes further on; below 128 the lowest
    // byte is enough to compare.
    EXPECT_EQ(static_cast<int>(ico[34]), 6 + 32 + 5) << "the second picture's place";
    // The whole is 8 + (8 + 5) + (8 + 7) = 36 bytes, 0x24. The length is passed to the string
    // because the text contains zeros, at which it would otherwise end.
    EXPECT_EQ(write_icns(images), std::string("icns\0\0\0\x24icp4\0\0\0\rfirstic08\0\0\0\x0fsecond!", 36));
}

}  // namespace
