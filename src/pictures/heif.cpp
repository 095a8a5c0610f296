#include <libheif/heif.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "pictures/bytes.h"
#include "pictures/formats.h"

namespace {

// The box at the start lists what can read the file.
bool matches(std::string_view bytes) {
    if (bytes.size() < 12 || bytes.substr(4, 4) != "ftyp") return false;
    const std::size_t end = std::min<std::size_t>({BigEndian{bytes}.u32(0), bytes.size(), 1024});
    constexpr std::string_view brands[] = {"heic", "heix", "hevc", "hevx", "heim",
                                           "heis", "hevm", "hevs", "mif1", "msf1"};
    for (std::size_t at = 8; at + 4 <= end; at += at == 8 ? 8 : 4)
        if (std::ranges::count(brands, bytes.substr(at, 4))) return true;
    return false;
}

struct Picture {
    std::unique_ptr<heif_context, decltype(&heif_context_free)> file{heif_context_alloc(), heif_context_free};
    std::unique_ptr<heif_image_handle, decltype(&heif_image_handle_release)> first{nullptr, heif_image_handle_release};
};

Result<Picture> open(std::string_view bytes) {
    Picture picture;
    heif_context_set_maximum_image_size_limit(picture.file.get(), longest_picture_side);
    heif_error error =
        heif_context_read_from_memory_without_copy(picture.file.get(), bytes.data(), bytes.size(), nullptr);
    heif_image_handle* first = nullptr;
    if (error.code == heif_error_Ok) error = heif_context_get_primary_image_handle(picture.file.get(), &first);
    if (error.code != heif_error_Ok) return fail(error.message);
    picture.first.reset(first);
    return picture;
}

Result<PictureSize> size(std::string_view bytes) {
    const auto picture = open(bytes);
    if (!picture) return fail(picture.error());
    return PictureSize{static_cast<std::uint32_t>(heif_image_handle_get_width(picture->first.get())),
                       static_cast<std::uint32_t>(heif_image_handle_get_height(picture->first.get()))};
}

Result<DecodedImage> decode(std::string_view bytes) {
    const auto picture = open(bytes);
    if (!picture) return fail(picture.error());
    heif_image* decoded = nullptr;
    const heif_error error =
        heif_decode_image(picture->first.get(), &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr);
    if (error.code != heif_error_Ok) return fail(error.message);
    const std::unique_ptr<heif_image, decltype(&heif_image_release)> held(decoded, heif_image_release);
    int stride = 0;
    const std::uint8_t* rows = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
    const int width = heif_image_get_width(decoded, heif_channel_interleaved);
    const int height = heif_image_get_height(decoded, heif_channel_interleaved);
    if (!rows || width < 1 || height < 1) return fail("the image has no pixels");
    DecodedImage image{static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height), {}};
    image.rgba.resize(std::size_t{4} * width * height);
    for (int y = 0; y != height; ++y)
        std::memcpy(image.rgba.data() + std::size_t{4} * width * y, rows + std::size_t(stride) * y,
                    std::size_t{4} * width);
    return image;
}

}  // namespace

const PictureFormat heif_format{"image/heif", 1 << 16, matches, size, decode};
