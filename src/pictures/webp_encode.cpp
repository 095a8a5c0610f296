#include <webp/encode.h>

#include "base/export_error.h"
#include "pictures/encode.h"

Result<std::string> encode_webp(const DecodedImage& image) {
    WebPConfig config;
    WebPPicture picture;
    constexpr int fast = 1;
    if (!WebPConfigInit(&config) || !WebPConfigLosslessPreset(&config, fast) || !WebPPictureInit(&picture))
        return fail(export_error::encoding("WebP"));
    config.thread_level = 1;
    picture.use_argb = 1;
    picture.width = static_cast<int>(image.width);
    picture.height = static_cast<int>(image.height);
    std::string bytes;
    picture.custom_ptr = &bytes;
    picture.writer = [](const std::uint8_t* data, std::size_t size, const WebPPicture* picture) {
        static_cast<std::string*>(picture->custom_ptr)->append(reinterpret_cast<const char*>(data), size);
        return 1;
    };
    const bool done =
        image.width <= WEBP_MAX_DIMENSION && image.height <= WEBP_MAX_DIMENSION &&
        WebPPictureImportRGBA(&picture, image.rgba.data(), static_cast<int>(4 * image.width)) &&
        WebPEncode(&config, &picture);
    WebPPictureFree(&picture);
    if (!done) return fail(export_error::encoding(tr("WebP pictures have at most 16383 pixels on a side")));
    return bytes;
}
