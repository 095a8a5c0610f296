#include "pictures/raster_image.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

float from_half(std::uint16_t half) {
    const std::uint32_t sign = std::uint32_t{half & 0x8000u} << 16, exponent = half >> 10 & 31, rest = half & 1023;
    if (exponent == 31) return std::bit_cast<float>(sign | 0x7f800000 | rest << 13);
    const float size = exponent ? std::ldexp(1024.f + static_cast<float>(rest), static_cast<int>(exponent) - 25)
                                : std::ldexp(static_cast<float>(rest), -24);
    return sign ? -size : size;
}

// The nearest one; of two that are equally near, the even one.
std::uint16_t to_half(float value) {
    const std::uint16_t sign = std::signbit(value) ? 0x8000 : 0;
    if (std::isnan(value)) return sign | 0x7e00;
    const float size = std::abs(value);
    if (size >= 65520) return sign | 0x7c00;
    int exponent = std::max(size > 0 ? std::ilogb(size) : -14, -14);
    const auto steps = static_cast<std::uint32_t>(std::nearbyint(std::ldexp(size, 10 - exponent)));
    // Rounding up to the next power of two moves on to the next exponent by itself.
    return static_cast<std::uint16_t>(sign + (static_cast<std::uint32_t>(exponent + 14) << 10) + steps);
}

template <class T>
T at(const std::vector<std::uint8_t>& bytes, std::size_t index) {
    T value;
    std::memcpy(&value, bytes.data() + index * sizeof(T), sizeof(T));
    return value;
}
template <class T>
void put(std::vector<std::uint8_t>& bytes, std::size_t index, T value) {
    std::memcpy(bytes.data() + index * sizeof(T), &value, sizeof(T));
}

// A number from 0 to 1 as a whole one.
std::uint32_t whole(float value, float most) {
    return value > 0 ? static_cast<std::uint32_t>(std::min(value * most + 0.5f, most)) : 0;
}

}  // namespace

namespace raster_error {
Error unsupported() { return {"this kind of image is not supported"}; }
Error damaged(std::string_view why) { return {"the image is damaged: " + std::string(why)}; }
Error too_large(std::string_view what) { return {"the image is too large: " + std::string(what)}; }
Error no_codec(std::string_view format) {
    return {"this computer cannot read or write " + std::string(format) + " images"};
}
}  // namespace raster_error

Result<void> check_decode_limits(const DecodeLimits& limits, std::uint64_t width, std::uint64_t height,
                                 std::uint64_t bytes_per_pixel) {
    if (width == 0 || height == 0) return fail(raster_error::damaged("the image has no pixels"));
    if (width > limits.width || height > limits.height)
        return fail(raster_error::too_large("one side is longer than allowed"));
    if (width * height > limits.pixels) return fail(raster_error::too_large("more pixels than allowed"));
    if (width * height > limits.memory / bytes_per_pixel)
        return fail(raster_error::too_large("decoded pixels exceed the memory limit"));
    return {};
}

std::size_t size_of(SampleKind kind) {
    constexpr std::size_t sizes[] = {1, 2, 2, 4};
    return sizes[static_cast<std::size_t>(kind)];
}

int color_channels(PixelModel model) {
    constexpr int counts[] = {1, 3, 4, 3};
    return counts[static_cast<std::size_t>(model)];
}

Result<SampleBuffer> SampleBuffer::zeroed(SampleKind kind, std::uint64_t count, std::uint64_t most_bytes) {
    if (count > most_bytes / size_of(kind))
        return fail(raster_error::too_large("decoded pixels exceed the memory limit"));
    return SampleBuffer{kind, std::vector<std::uint8_t>(count * size_of(kind))};
}

float SampleBuffer::get(std::size_t index) const {
    switch (kind) {
        case SampleKind::u8: return static_cast<float>(bytes[index]) / 255;
        case SampleKind::u16: return static_cast<float>(at<std::uint16_t>(bytes, index)) / 65535;
        case SampleKind::f16: return from_half(at<std::uint16_t>(bytes, index));
        case SampleKind::f32: return at<float>(bytes, index);
    }
    return 0;
}

void SampleBuffer::set(std::size_t index, float value) {
    switch (kind) {
        case SampleKind::u8: bytes[index] = static_cast<std::uint8_t>(whole(value, 255)); break;
        case SampleKind::u16: put(bytes, index, static_cast<std::uint16_t>(whole(value, 65535))); break;
        case SampleKind::f16: put(bytes, index, to_half(value)); break;
        case SampleKind::f32: put(bytes, index, value); break;
    }
}

void RasterMetadata::drop_larger_than(std::uint64_t most) {
    for (std::string* block : {&icc, &exif, &xmp, &iptc})
        if (block->size() > most) block->clear();
}
