/*
 * Tells HEIF files by the brands in their first box and decodes the primary image with libheif
 * into RGBA of 16 bits a channel. read_heif checks the size against the limits before any pixels
 * are decoded, then widens 8-bit or deeper samples to the full range. Raw pointers from the
 * library go into owners right after the call that filled them succeeded, and are released in
 * reverse order, the context last.
 */
#include "pictures/heif.h"

#include <libheif/heif.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "pictures/bytes.h"

namespace {

using Context = std::unique_ptr<heif_context, decltype(&heif_context_free)>;
using Handle = std::unique_ptr<heif_image_handle, decltype(&heif_image_handle_release)>;
using Image = std::unique_ptr<heif_image, decltype(&heif_image_release)>;

}  // namespace

// The box at the start lists what can read the file.
bool is_heif_brand(std::string_view bytes) {
    if (bytes.size() < 12) return false;
    // The box states its own length: less than 12 counts as 12, and more than the file is cut to
    // the file.
    const std::size_t end = std::min<std::size_t>(std::max(BigEndian{bytes}.u32(0), 12u), bytes.size());
    constexpr std::string_view brands[] = {"mif1", "msf1", "heic", "hevc", "heim", "heis", "heix", "hevx"};
    // The main brand is at 8, a version at 12, and the compatible brands follow from 16 in steps
    // of 4.
    for (std::size_t at = 8; at + 4 <= end; at += at == 8 ? 8 : 4)
        if (std::ranges::count(brands, bytes.substr(at, 4))) return true;
    return false;
}

Result<RasterImage> read_heif(std::string_view bytes, const DecodeLimits& limits) {
    const auto unreadable = [] { return fail(raster_error::no_codec("HEIF")); };
    const Context file(heif_context_alloc(), heif_context_free);
    heif_image_handle* first = nullptr;
    // The context refers to the bytes instead of copying them, so they must outlive it.
    if (!file || heif_context_read_from_memory_without_copy(file.get(), bytes.data(), bytes.size(), nullptr).code ||
        heif_context_get_primary_image_handle(file.get(), &first).code)
        return unreadable();
    const Handle handle(first, heif_image_handle_release);
    constexpr int channels = 4;
    if (auto fine = check_decode_limits(limits, heif_image_handle_get_width(first), heif_image_handle_get_height(first),
                                        channels * size_of(SampleKind::u16));
        !fine)
        return fail(fine.error());

    // The library turns the picture upright.
    const bool deep = heif_image_handle_get_luma_bits_per_pixel(first) > 8;
    heif_image* pixels = nullptr;
    if (heif_decode_image(first, &pixels, heif_colorspace_RGB,
                          deep ? heif_chroma_interleaved_RRGGBBAA_LE : heif_chroma_interleaved_RGBA, nullptr)
            .code)
        return unreadable();
    const Image decoded(pixels, heif_image_release);
    int stride = 0;
    const std::uint8_t* rows = heif_image_get_plane_readonly(pixels, heif_channel_interleaved, &stride);
    const int width = heif_image_get_width(pixels, heif_channel_interleaved);
    const int height = heif_image_get_height(pixels, heif_channel_interleaved);
    if (!rows || width < 1 || height < 1) return unreadable();
    const int bits = deep ? heif_image_get_bits_per_pixel_range(pixels, heif_channel_interleaved) : 8;
    // For 10 bits this is 1023. The clamp keeps the shift in range and the divisor below above
    // zero.
    const std::uint32_t most = (1u << std::clamp(bits, 1, 16)) - 1;

    RasterImage image{
        .width = static_cast<std::uint32_t>(width), .height = static_cast<std::uint32_t>(height), .has_alpha = true};
    auto samples =
        SampleBuffer::zeroed(SampleKind::u16, std::uint64_t{image.width} * image.height * channels, limits.memory);
    if (!samples) return fail(samples.error());
    image.samples = std::move(*samples);
    std::uint8_t* to = image.samples.bytes.data();
    for (int y = 0; y != height; ++y) {
        // Rows lie stride bytes apart, which may be more than their pixels take.
        const LittleEndian row{{reinterpret_cast<const char*>(rows) + std::size_t(stride) * y, std::size_t(stride)}};
        for (int i = 0; i != channels * width; ++i, to += 2) {
            const std::uint32_t value = std::min(deep ? row.u16(2 * i) : row.byte(i), most);
            // Rounds to the nearest: 512 of 1023 becomes 32800, and 200 of 255 becomes 51400. As
            // value is at most 65535, the product and the half still fit in 32 bits.
            const auto wide = static_cast<std::uint16_t>((value * 65535 + most / 2) / most);
            std::memcpy(to, &wide, 2);
        }
    }
    return image;
}
