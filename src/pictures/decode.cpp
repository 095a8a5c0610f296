#include "pictures/decode.h"

#include <algorithm>

#include "pictures/formats.h"
#include "pictures/halved_rows.h"
#include "pictures/profile.h"

namespace {

constexpr const PictureFormat* formats[] = {
    &png_format, &jpeg_format, &webp_format, &gif_format, &tiff_format,
    &bmp_format, &ico_format,  &pnm_format,  &hdr_format, &exr_format};

Result<const PictureFormat*> format_of(std::string_view bytes) {
    for (const PictureFormat* format : formats)
        if (format->matches(bytes)) return format;
    return fail("image: this is no picture in a known format");
}

Result<PictureSize> checked_size(const PictureFormat& format, std::string_view bytes) {
    const auto size = format.size(bytes);
    if (!size) return fail("image: " + size.error().message);
    if (size->width == 0 || size->height == 0) return fail("image: empty image");
    const std::uint64_t pixels = std::uint64_t{size->width} * size->height;
    if (std::max(size->width, size->height) > longest_picture_side || pixels > most_picture_pixels)
        return fail(picture_error::too_large());
    if (pixels / format.most_pixels_a_byte > bytes.size()) return fail("image: the file ends too early");
    return size;
}

std::string stored_profile(const PictureFormat& format, std::string_view bytes) {
    return format.profile ? format.profile(bytes) : "";
}

Result<DecodedImage> decode_as_stored(const PictureFormat& format, std::string_view bytes, int halvings) {
    if (halvings > 0 && format.decode_halved) {
        auto image = format.decode_halved(bytes, halvings);
        return image ? std::move(image) : fail("image: " + image.error().message);
    }
    auto file = format.decode(bytes, Samples::rgba8);
    if (!file) return fail("image: " + file.error().message);
    return halved(rgba8_image(std::move(*file)), halvings);
}

}  // namespace

Error picture_error::too_large() { return {"image: the picture is too large"}; }
Error picture_error::no_memory() { return {"image: there is not enough memory"}; }

PictureFile picture_of(std::uint32_t width, std::uint32_t height, SampleKind kind, PixelModel model, bool has_alpha) {
    PictureFile file{{}, {{kind, {}}, width, height, has_alpha, model}};
    file.image.samples.bytes.resize(std::size_t{width} * height * file.image.channels() * size_of(kind));
    return file;
}

DecodedImage rgba8_image(PictureFile file) {
    return {file.image.width, file.image.height, std::move(file.image.samples.bytes), file.image.is_cut};
}

Result<PictureSize> picture_size(std::string_view bytes) {
    const auto format = format_of(bytes);
    if (!format) return fail(format.error());
    return checked_size(**format, bytes);
}

std::uint64_t memory_to_decode(std::string_view bytes, int halvings) {
    const auto format = format_of(bytes);
    const auto size = format ? checked_size(**format, bytes) : fail(format.error());
    if (!size) return 0;
    return (std::uint64_t{4} * size->width * size->height) >> ((*format)->decode_halved ? 2 * halvings : 0);
}

Result<DecodedImage> decode_image(std::string_view bytes) { return decode_image(bytes, 0); }

Result<DecodedImage> decode_image(std::string_view bytes, int halvings) {
    const auto format = format_of(bytes);
    if (!format) return fail(format.error());
    if (const auto size = checked_size(**format, bytes); !size) return fail(size.error());
    return within_memory([&]() -> Result<DecodedImage> {
        auto image = decode_as_stored(**format, bytes, halvings);
        if (const auto profile = image ? ColorProfile::read(stored_profile(**format, bytes)) : std::nullopt)
            profile->show_on_screen(image->rgba);
        return image;
    });
}

std::string color_profile(std::string_view bytes) {
    const auto format = format_of(bytes);
    std::string icc = format ? stored_profile(**format, bytes) : "";
    return ColorProfile::read(icc) ? icc : "";
}
