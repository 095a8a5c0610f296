#include <webp/decode.h>

#include "pictures/bytes.h"
#include "pictures/formats.h"

namespace {

const std::uint8_t* data(std::string_view bytes) { return reinterpret_cast<const std::uint8_t*>(bytes.data()); }

Result<PictureSize> size(std::string_view bytes) {
    int width = 0, height = 0;
    if (!WebPGetInfo(data(bytes), bytes.size(), &width, &height)) return fail("the file is damaged");
    return PictureSize{static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)};
}

// The file is a list of blocks, each with a name and a size.
RasterMetadata metadata(std::string_view bytes) {
    RasterMetadata about;
    const LittleEndian from{bytes};
    for (std::size_t at = 12; at + 8 <= bytes.size();) {
        const std::string_view name = bytes.substr(at, 4), block = bytes.substr(at + 8, from.u32(at + 4));
        if (name == "ICCP") about.icc = block;
        if (name == "EXIF") about.exif = block;
        if (name == "XMP ") about.xmp = block;
        at += 8 + block.size() + block.size() % 2;
    }
    return about;
}

Result<PictureFile> decode(std::string_view bytes, Samples wanted) {
    WebPBitstreamFeatures features;
    if (WebPGetFeatures(data(bytes), bytes.size(), &features) != VP8_STATUS_OK) return fail("the file is damaged");
    const bool alpha = wanted == Samples::rgba8 || features.has_alpha;
    PictureFile file = picture_of(
        static_cast<std::uint32_t>(features.width), static_cast<std::uint32_t>(features.height), SampleKind::u8,
        PixelModel::rgb, alpha);
    if (wanted == Samples::own) file.about = metadata(bytes);
    std::vector<std::uint8_t>& to = file.image.samples.bytes;
    const auto into = alpha ? WebPDecodeRGBAInto : WebPDecodeRGBInto;
    if (!into(data(bytes), bytes.size(), to.data(), to.size(), file.image.channels() * features.width))
        return fail("the file is damaged");
    return file;
}

std::string profile(std::string_view bytes) { return metadata(bytes).icc; }

}  // namespace

const PictureFormat webp_format{
    UINT64_MAX,
    [](std::string_view bytes) {
        return bytes.size() > 12 && bytes.starts_with("RIFF") && bytes.substr(8, 4) == "WEBP";
    },
    size,
    decode,
    nullptr,
    profile};
