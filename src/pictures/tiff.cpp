#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "pictures/formats.h"

namespace {

struct Source {
    std::string_view bytes;
    std::uint64_t at = 0;
};

tmsize_t read(thandle_t handle, void* to, tmsize_t count) {
    auto& source = *static_cast<Source*>(handle);
    const std::uint64_t left = source.bytes.size() - std::min<std::uint64_t>(source.at, source.bytes.size());
    const auto taken = std::min<std::uint64_t>(count, left);
    if (taken) std::memcpy(to, source.bytes.data() + source.at, taken);
    source.at += taken;
    return static_cast<tmsize_t>(taken);
}
toff_t seek(thandle_t handle, toff_t to, int from) {
    auto& source = *static_cast<Source*>(handle);
    source.at = to + (from == SEEK_CUR ? source.at : from == SEEK_END ? source.bytes.size() : 0);
    return source.at;
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;
Tiff open(Source& source) {
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, most_picture_bytes);
    const auto silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options, silent, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options, silent, nullptr);
    TIFF* tiff = TIFFClientOpenExt(
        "", "rm", &source, read, [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; }, seek,
        [](thandle_t) { return 0; },
        [](thandle_t handle) -> toff_t { return static_cast<Source*>(handle)->bytes.size(); }, nullptr, nullptr,
        options);
    TIFFOpenOptionsFree(options);
    return {tiff, TIFFClose};
}

Result<PictureSize> size(std::string_view bytes) {
    Source source{bytes};
    const Tiff tiff = open(source);
    PictureSize size;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &size.width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &size.height))
        return fail("the file is damaged");
    return size;
}

Result<DecodedImage> decode(std::string_view bytes) {
    const auto size = ::size(bytes);
    if (!size) return fail(size.error());
    Source source{bytes};
    const Tiff tiff = open(source);
    DecodedImage image{size->width, size->height,
                       std::vector<std::uint8_t>(std::size_t{4} * size->width * size->height)};
    auto* pixels = reinterpret_cast<std::uint32_t*>(image.rgba.data());
    if (!tiff || !TIFFReadRGBAImageOriented(tiff.get(), image.width, image.height, pixels, ORIENTATION_TOPLEFT, 1))
        return fail("the file is damaged");
    // The library multiplies colours by their alpha.
    for (std::size_t i = 0; i != image.rgba.size(); i += 4)
        if (const int alpha = image.rgba[i + 3]; alpha != 0 && alpha != 255)
            for (std::size_t channel = i; channel != i + 3; ++channel)
                image.rgba[channel] =
                    static_cast<std::uint8_t>(std::min((image.rgba[channel] * 255 + alpha / 2) / alpha, 255));
    return image;
}

}  // namespace

const PictureFormat tiff_format{"image/tiff", 1 << 18,
                                [](std::string_view bytes) {
                                    const std::string_view start = bytes.substr(0, 4);
                                    return start == std::string_view("II*\0", 4) ||
                                           start == std::string_view("MM\0*", 4) ||
                                           start == std::string_view("II+\0", 4) ||
                                           start == std::string_view("MM\0+", 4);
                                },
                                size, decode};
