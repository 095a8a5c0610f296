#include <webp/decode.h>

#include "pictures/formats.h"

namespace {

const std::uint8_t* data(std::string_view bytes) { return reinterpret_cast<const std::uint8_t*>(bytes.data()); }

Result<PictureSize> size(std::string_view bytes) {
    int width = 0, height = 0;
    if (!WebPGetInfo(data(bytes), bytes.size(), &width, &height)) return fail("the file is damaged");
    return PictureSize{static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)};
}

Result<DecodedImage> decode(std::string_view bytes) {
    const auto size = ::size(bytes);
    if (!size) return fail(size.error());
    DecodedImage image{size->width, size->height, {}};
    const std::size_t row = std::size_t{4} * image.width;
    image.rgba.resize(row * image.height);
    if (!WebPDecodeRGBAInto(data(bytes), bytes.size(), image.rgba.data(), image.rgba.size(), static_cast<int>(row)))
        return fail("the file is damaged");
    return image;
}

}  // namespace

const PictureFormat webp_format{"image/webp", UINT64_MAX,
                                [](std::string_view bytes) {
                                    return bytes.size() > 12 && bytes.starts_with("RIFF") &&
                                           bytes.substr(8, 4) == "WEBP";
                                },
                                size, decode};
