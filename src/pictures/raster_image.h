// Pictures as their files hold them: every bit of their samples, and what the files say about them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// What a picture may take, as its header claims and as it turns out.
struct DecodeLimits {
    std::uint64_t pixels = 2'000'000'000;
    std::uint64_t memory = std::uint64_t{16} << 30;  // of its samples
    std::uint64_t layers = 10'000;
    std::uint64_t metadata = 64 << 20;  // of each block; larger ones are left out
    std::uint32_t width = 300'000, height = 300'000;
};

namespace raster_error {
Error unsupported();
Error damaged(std::string_view why);
Error too_large(std::string_view what);
Error no_codec(std::string_view format);
}  // namespace raster_error

// Refuses sizes that are zero or beyond the limits, before any memory is taken.
Result<void> check_decode_limits(const DecodeLimits& limits, std::uint64_t width, std::uint64_t height,
                                 std::uint64_t bytes_per_pixel);

enum class SampleKind : std::uint8_t { u8, u16, f16, f32 };
std::size_t size_of(SampleKind kind);

// Numbers that stand for 0 to 1, one beside the other.
struct SampleBuffer {
    SampleKind kind = SampleKind::u8;
    std::vector<std::uint8_t> bytes;

    static Result<SampleBuffer> zeroed(SampleKind kind, std::uint64_t count, std::uint64_t most_bytes);

    std::size_t size() const { return bytes.size() / size_of(kind); }
    float get(std::size_t index) const;
    void set(std::size_t index, float value);
};

enum class PixelModel : std::uint8_t { gray, rgb, cmyk, lab };
int color_channels(PixelModel model);

struct RasterImage {
    SampleBuffer samples;  // pixel by pixel, row by row
    std::uint32_t width = 0, height = 0;
    bool has_alpha = false;  // the last sample of each pixel
    PixelModel model = PixelModel::rgb;
    bool is_cut = false;  // the file ends too early; what it lacks is grey

    int channels() const { return color_channels(model) + has_alpha; }
};

struct RasterMetadata {
    struct Resolution {
        double across = 0, down = 0;  // pixels per inch
    };
    std::optional<Resolution> resolution;
    std::string icc, exif, xmp, iptc;  // empty: none

    void drop_larger_than(std::uint64_t most);
};

struct PictureFile {
    RasterMetadata about;
    RasterImage image;
};
