#include "pictures/decode_raster.h"

#include <gtest/gtest.h>

#include <random>

#include "base/base64.h"
#include "pictures/exif.h"
#include "pictures/heif.h"

namespace {

using enum SampleKind;
using enum PixelModel;

struct Sample {
    const char* name;
    RasterKind kind;
    SampleKind samples;
    PixelModel model;
    bool has_alpha;
    std::vector<float> first;
    const char* file;
};
const Sample files[] = {
    {"PNG",
     RasterKind::png,
     u8,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAYAAACddGYaAAAAHUlEQVQI1wXBoQEAMAzAIHT1dG/t5xmI5AhUNW/"
     "7f0QKswTpgpYAAAAASUVORK5CYII="},
    {"PNG with 16 bits a channel",
     RasterKind::png,
     u16,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "iVBORw0KGgoAAAANSUhEUgAAAAMAAAACEAYAAADN5LpZAAAAI0lEQVQI12P4/5+BgYHh/38IbmiA8aDgPxxwcYmIyMn9/"
     "w8A6T8VZf+n+f4AAAAASUVORK5CYII="},
    {"JPEG in greys",
     RasterKind::jpeg,
     u8,
     gray,
     false,
     {118 / 255.f},
     "/9j/4AAQSkZJRgABAQAAAQABAAD/"
     "2wBDAAIBAQEBAQIBAQECAgICAgQDAgICAgUEBAMEBgUGBgYFBgYGBwkIBgcJBwYGCAsICQoKCgoKBggLDAsKDAkKCgr/wAALCAAIAAgBAREA/"
     "8QAFAABAAAAAAAAAAAAAAAAAAAABv/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8ALv/Z"},
    {"JPEG in inks",
     RasterKind::jpeg,
     u8,
     rgb,
     true,
     {200 / 255.f, 100 / 255.f, 50 / 255.f, 1},
     "/9j/7gAOQWRvYmUAZAAAAAAC/"
     "9sAQwACAQEBAQECAQEBAgICAgIEAwICAgIFBAQDBAYFBgYGBQYGBgcJCAYHCQcGBggLCAkKCgoKCgYICwwLCgwJCgoK/"
     "9sAQwECAgICAgIFAwMFCgcGBwoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoK/"
     "8AAFAgACAAIBAERAAIRAQMRAQQRAP/EABUAAQEAAAAAAAAAAAAAAAAAAAcJ/8QAFBABAAAAAAAAAAAAAAAAAAAAAP/"
     "EABUBAQEAAAAAAAAAAAAAAAAAAAgJ/8QAFBEBAAAAAAAAAAAAAAAAAAAAAP/aAA4EAQACEQMRBAAAPwADNROtSB//2Q=="},
    {"WebP",
     RasterKind::webp,
     u8,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "UklGRkQAAABXRUJQVlA4TDgAAAAvAkAAEC8gEEiS2B91DTJpm/Sdf78jyLbpRO5veQJJG5uPJ38A7uzU2oJCthHg0L1Ap3AR/Y9jBQ=="},
    {"TIFF",
     RasterKind::tiff,
     u8,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "SUkqACAAAAD/AAD/AP8AgAAA/wAAAAD//////"
     "woUHv8QAAABAwABAAAAAwAAAAEBAwABAAAAAgAAAAIBAwAEAAAA5gAAAAMBAwABAAAAAQAAAAYBAwABAAAAAgAAAAoBAwABAAAAAQAAABEBBAABAA"
     "AACAAAABIBAwABAAAAAQAAABUBAwABAAAABAAAABYBAwABAAAAAgAAABcBBAABAAAAGAAAABwBAwABAAAAAQAAACkBAwACAAAAAAABAD4BBQACAAA"
     "AHgEAAD8BBQAGAAAA7gAAAFIBAwABAAAAAgAAAAAAAAAIAAgACAAIAIXrUQAAAIAAw/"
     "WoAAAAAALNzEwAAAAAAc3MTAAAAIAAzcxMAAAAAAKPwvUAAAAAEDcaoAAAAAACK4cKAAAAIAA="},
    {"Radiance",
     RasterKind::hdr,
     f32,
     rgb,
     false,
     {0.5f, 0.25f, 0},
     "Iz9SQURJQU5DRQoKLVkgMSArWCA4CgICAAiIgIhAiACIgA=="},
    {"OpenEXR",
     RasterKind::open_exr,
     f32,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "di8xAQIAAABjaGFubmVscwBjaGxpc3QASQAAAEEAAQAAAAAAAAABAAAAAQAAAEIAAQAAAAAAAAABAAAAAQAAAEcAAQAAAAAAAAABAAAAAQAAAFIAA"
     "QAAAAAAAAABAAAAAQAAAABjb21wcmVzc2lvbgBjb21wcmVzc2lvbgABAAAAAmRhdGFXaW5kb3cAYm94MmkAEAAAAAAAAAAAAAAAAgAAAAEAAABkaX"
     "NwbGF5V2luZG93AGJveDJpABAAAAAAAAAAAAAAAAIAAAABAAAAbGluZU9yZGVyAGxpbmVPcmRlcgABAAAAAHBpeGVsQXNwZWN0UmF0aW8AZmxvYXQ"
     "ABAAAAAAAgD9zY3JlZW5XaW5kb3dDZW50ZXIAdjJmAAgAAAAAAAAAAAAAAHNjcmVlbldpbmRvd1dpZHRoAGZsb2F0AAQAAAAAAIA/"
     "AFsBAAAAAAAAewEAAAAAAAAAAAAAGAAAAAA8BDgAAAAAAAAAAAAABDgAAAA8AAAAAAEAAAAYAAAAADwAPAA8AAAAPKYiAAAAPCofAAAAPDca"},
    {"Targa in runs",
     RasterKind::tga,
     u8,
     rgb,
     true,
     {1, 0, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0.5f, 0, 0, 1, 1},
     "AAAKAAAAAAAAAAAAAwACACAggQAA//8AAP8AgIL/AAD/"},
    {"PSD",
     RasterKind::psd,
     u8,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "OEJQUwABAAAAAAAAAAQAAAACAAAAAwAIAAMAAAAAAAAAHDhCSU0D7QAAAAAAEAAAAAEAAQABAAAAAQABAAEAAACOAAAAhv//"
     "AAAAAAAAAAAAAAACAAAAAwAEAAAAAAAQAAEAAAAQAAIAAAAQ//8AAAAOOEJJTW5vcm3/AAEAAAAADAAAAAAAAAAAAkwxAAABAAUABQL/AACAAgD/"
     "CoAAAQAFAAUCAP8AgAIA/xSAAAEABQAFAgAA/4ACAP8egAABAAUAAwL/gACA/v+AAAAAAAABAAUABQAFAAUABQAFAAUAAwL/AACAAgD/"
     "CoACAP8AgAIA/xSAAgAA/4ACAP8egAL/gACA/v+A"},
    {"PSB with 16 bits a channel",
     RasterKind::psd,
     u16,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "OEJQUwACAAAAAAAAAAQAAAACAAAAAwAQAAMAAAAAAAAAHDhCSU0D7QAAAAAAEAAAAAEAAQABAAAAAQABAAEAAAAAAAAAnAAAAAAAAACQ//"
     "8AAAAAAAAAAAAAAAIAAAADAAQAAAAAAAAAAAAOAAEAAAAAAAAADgACAAAAAAAAAA7//wAAAAAAAAAOOEJJTW5vcm3/"
     "AAEAAAAADAAAAAAAAAAAAkwxAAAA//8AAAAAAAD//woKAAAAAP//AAAAAP//FBQAAAAAAAD//wAA//8eHgAA//+AgAAA////////AAAAAAAA//"
     "8AAAAAAAD//woKAAD//wAAAAD//xQUAAAAAP//AAD//x4e//+AgAAA////////"},
    {"PSD with differences",
     RasterKind::psd,
     u16,
     rgb,
     true,
     {1, 0, 0, 1, 0, 1, 0, 0.5f},
     "OEJQUwABAAAAAAAAAAQAAAACAAAAAwAQAAMAAAAAAAAAAAAAAAAAA3ic+/+fgZEBCP7/5+IGkSDe//8iohAxEJaT//+/"
     "obG+AcRjYAAAqlsSbg=="},
    {"PSD with amounts of light",
     RasterKind::psd,
     f32,
     rgb,
     false,
     {1, 0, 0, 0, 1, 1, 0, 0, 0},
     "OEJQUwABAAAAAAAAAAMAAAABAAAAAwAgAAMAAAAAAAAAAAAAAAAAA3icsz9Yz9hwwIEBDOwPMjQ0MGCwAZ6gBwE="},
    {"PSD in inks",
     RasterKind::psd,
     u8,
     cmyk,
     true,
     {1, 0.5f, 0, 1, 0.3f},
     "OEJQUwABAAAAAAAAAAUAAAABAAAAAQAIAAQAAAAAAAAAAAAAAAAAAP+AAP9N"},
    {"PSD in Lab",
     RasterKind::psd,
     u8,
     lab,
     false,
     {0.54f, 0.82f, 0.78f},
     "OEJQUwABAAAAAAAAAAMAAAABAAAAAQAIAAkAAAAAAAAAAAAAAAAAAIrRxg=="},
    {"HEIF",
     RasterKind::heif,
     u16,
     rgb,
     true,
     {0.78f, 0.39f, 0.2f, 1},
     "AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAT9tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAA"
     "AABAAAAImlsb2MAAAAAREAAAQABAAAAAAFjAAEAAAAAAAAAGwAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGh2YzEAAAAAv2lwcnAAAAChaX"
     "BjbwAAAHVodmNDAQNwAAAAAAAAAAAAHvAA/P34+AAADwMgAAEAGEABDAH//"
     "wNwAAADAJAAAAMAAAMAHroCQCEAAQAoQgEBA3AAAAMAkAAAAwAAAwAeoCCBBZbqSSmubAgAAAMACAAAAwAIQCIAAQAHRAHBcrAiQAAAABRpc3BlAA"
     "AAAAAAAEAAAABAAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAoMAAAAjbWRhdAAAABcoAa8TgOUzwJ//LKP/"
     "6Ps8Pm5prVD1Pg=="},
};

TEST(DecodeRaster, KeepsSamplesAsTheyAre) {
    for (const Sample& sample : files) {
        const std::string file = *from_base64(sample.file);
        const auto raster = decode_raster(file, sample.kind);
        ASSERT_TRUE(raster) << sample.name << ": " << raster.error().message;
        EXPECT_EQ(raster_kind(file).value_or(RasterKind::tga), sample.kind) << sample.name;
        const RasterImage& image = raster->image;
        EXPECT_EQ(image.samples.kind, sample.samples) << sample.name;
        EXPECT_EQ(image.model, sample.model) << sample.name;
        EXPECT_EQ(image.has_alpha, sample.has_alpha) << sample.name;
        EXPECT_EQ(image.samples.size(), std::size_t{image.width} * image.height * image.channels()) << sample.name;
        for (std::size_t i = 0; i != sample.first.size(); ++i)
            EXPECT_NEAR(image.samples.get(i), sample.first[i], 0.007) << sample.name << ", sample " << i;
    }
}

TEST(DecodeRaster, SamplesAreRoundedAndLimited) {
    const struct {
        SampleKind kind;
        float value, kept;
    } cases[] = {
        {u8, 0.5f, 128 / 255.f},
        {u8, -1, 0},
        {u8, NAN, 0},
        {u16, 2, 1},
        {f16, 0.1f, 0.099975586f},
        {f16, 1e6f, INFINITY},
        {f16, -6e-8f, -5.9604645e-8f},
        {f16, 2047.5f, 2048},
        {f32, -3.25f, -3.25f},
    };
    for (const auto& c : cases) {
        SampleBuffer buffer = *SampleBuffer::zeroed(c.kind, 2, 8);
        buffer.set(1, c.value);
        EXPECT_EQ(buffer.get(1), c.kept) << c.value;
        EXPECT_EQ(buffer.get(0), 0);
    }
    EXPECT_FALSE(SampleBuffer::zeroed(f32, 3, 11));
    EXPECT_TRUE(SampleBuffer::zeroed(f32, 3, 12));
}

// A Photoshop document of 2 × 1 grey pixels: what describes it, its layers, its picture.
std::string psd(std::string_view described, std::string_view layers, std::string_view picture, char channels = 1) {
    const auto section = [](std::string_view bytes) {
        return std::string(3, '\0') + static_cast<char>(bytes.size()) + std::string(bytes);
    };
    return "8BPS" + std::string("\0\1\0\0\0\0\0\0\0", 9) + channels +
           std::string("\0\0\0\1\0\0\0\2\0\x08\0\1\0\0\0\0", 16) + section(described) + section(layers) +
           std::string(picture);
}

TEST(DecodeRaster, SaysWhatIsWrong) {
    const std::string png = *from_base64(files[0].file);  // three by two pixels
    const std::string picture("\0\0ab", 4);
    ASSERT_TRUE(decode_raster(psd("", "", picture), RasterKind::psd));
    const std::string far_layer(
        "\0\0\0\x24\0\1"
        "\0\0\0\0\xff\xfb\x6c\x1f\0\0\0\1\xff\xfb\x6c\x20"
        "\0\0"
        "8BIMnorm\xff\0\0\0\0\0\0\0",
        40);
    const struct {
        const char* name;
        std::string file;
        RasterKind kind;
        DecodeLimits limits;
        const char* expected;
    } cases[] = {
        {"too wide", png, RasterKind::png, {.width = 2}, "the image is too large: one side is longer than allowed"},
        {"too many pixels", png, RasterKind::png, {.pixels = 5}, "the image is too large: more pixels than allowed"},
        {"too much memory",
         png,
         RasterKind::png,
         {.memory = 23},
         "the image is too large: decoded pixels exceed the memory limit"},
        {"cut off", png.substr(0, 50), RasterKind::png, {}, "the image is damaged: the file ends too early"},
        {"no HEIF", png, RasterKind::heif, {}, "this computer cannot read or write HEIF images"},
        {"no PSD", png, RasterKind::psd, {}, "the image is damaged: not a PSD file"},
        {"no picture", psd("", "", ""), RasterKind::psd, {}, "the image is damaged: the merged image is missing"},
        {"half a picture", psd("", "", {"\0\0a", 3}), RasterKind::psd, {}, "the image is damaged: short raw channel"},
        {"unknown packing",
         psd("", "", {"\0\4ab", 4}),
         RasterKind::psd,
         {},
         "the image is damaged: unknown channel compression"},
        {"long runs",
         psd("", "",
             {"\0\1\0\2\xfe"
              "a",
              6}),
         RasterKind::psd,
         {},
         "the image is damaged: RLE row too long"},
        {"runs without their table",
         psd("", "", {"\0\1\0\0", 4}, 3),
         RasterKind::psd,
         {},
         "the image is damaged: short RLE row"},
        {"a layer far away",
         psd("", far_layer, picture),
         RasterKind::psd,
         {},
         "the image is damaged: a layer lies far outside the canvas"},
        {"many layers",
         psd("", far_layer, picture),
         RasterKind::psd,
         {.layers = 0},
         "the image is too large: more layers than allowed"},
    };
    for (const auto& c : cases) {
        const auto raster = decode_raster(c.file, c.kind, c.limits);
        ASSERT_FALSE(raster) << c.name;
        EXPECT_EQ(raster.error().message, c.expected) << c.name;
    }
    EXPECT_FALSE(is_heif_brand(std::string_view(
        "\0\0\0\x10"
        "ftypavif\0\0\0\0mif1",
        20)))
        << "behind the box";
    EXPECT_TRUE(is_heif_brand(std::string_view(
        "\0\0\0\x14"
        "ftypavif\0\0\0\0mif1",
        20)));
}

TEST(DecodeRaster, ReadsWhatDocumentsSayAboutThemselves) {
    const std::string described(
        "8BIM\x03\xed\0\0\0\0\0\x10"
        "\0\x1c\x58\x93\0\2\0\0\0\x48\0\0\0\0\0\0"  // dots a centimetre
        "8BIM\x04\x0f\3any\0\0\0\3icc\0"
        "8BIM\x04\x22\0\0\0\0\0\x1a"
        "MM\0\x2a\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\x08\0\0\0\0\0\0",
        28 + 18 + 38);
    const auto raster = decode_raster(psd(described, "", {"\0\0ab", 4}), RasterKind::psd);
    ASSERT_TRUE(raster) << raster.error().message;
    EXPECT_NEAR(raster->about.resolution->across, 72, 0.01);
    EXPECT_EQ(raster->about.icc, "icc");
    EXPECT_EQ(raster->image.height, 2u) << "turned upright";
    EXPECT_EQ(raster->image.samples.bytes, (std::vector<std::uint8_t>{'b', 'a'}));
    EXPECT_EQ(read_exif(raster->about.exif), 1) << "and nobody turns it again";
    EXPECT_FALSE(decode_raster(psd(described, "", {"\0\0ab", 4}), RasterKind::psd, {.metadata = 2})->about.icc.size());
}

TEST(DecodeRaster, TurnsPicturesUpright) {
    const RasterImage stored{{u8, {1, 2, 3, 4, 5, 6}}, 3, 2, false, gray};
    const std::vector<std::uint8_t> expected[] = {
        {1, 2, 3, 4, 5, 6}, {3, 2, 1, 6, 5, 4}, {6, 5, 4, 3, 2, 1}, {4, 5, 6, 1, 2, 3},
        {1, 4, 2, 5, 3, 6}, {4, 1, 5, 2, 6, 3}, {6, 3, 5, 2, 4, 1}, {3, 6, 2, 5, 1, 4}};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const RasterImage image = upright(stored, orientation);
        EXPECT_EQ(image.samples.bytes, expected[orientation - 1]) << orientation;
        EXPECT_EQ(image.width, orientation < 5 ? 3u : 2u) << orientation;
    }
}

// Nothing but an error may come of a file that is cut off, changed or lies about its size.
TEST(DecodeRaster, TakesDamagedFiles) {
    std::mt19937 random(1);
    const DecodeLimits small{.memory = 64 << 20};
    for (const Sample& sample : files) {
        const std::string file = *from_base64(sample.file);
        for (std::size_t size = 0; size < file.size(); ++size)
            (void)decode_raster(file.substr(0, size), sample.kind, small);
        for (int round = 0; round != 300; ++round) {
            std::string changed = file;
            for (int i = random() % 4; i >= 0; --i) changed[random() % changed.size()] = static_cast<char>(random());
            (void)decode_raster(changed, sample.kind, small);
        }
    }
}

}  // namespace
