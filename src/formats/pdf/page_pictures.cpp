#include <algorithm>

#include "document/assets.h"
#include "formats/pdf/page.h"
#include "pictures/encode.h"

namespace {

constexpr double most_pixels = 64e6;

int channels_of(PdfFile& file, const PdfObject& space) {
    if (const std::string* name = space.name()) {
        if (*name == "G" || *name == "DeviceGray") return 1;
        return *name == "CMYK" || *name == "DeviceCMYK" ? 4 : 3;
    }
    const PdfArray* parts = space.array();
    if (!parts || parts->size() < 2 || !(*parts)[0].name() || *(*parts)[0].name() != "ICCBased") return 3;
    const PdfObject profile = file.resolved((*parts)[1]);
    const PdfObject* count = profile.dictionary() ? profile.dictionary()->find("N") : nullptr;
    return static_cast<int>(std::clamp(count ? count->number().value_or(3) : 3, 0.0, 32.0));
}

}  // namespace

std::optional<PdfPageReader::Picture> PdfPageReader::load_picture(const PdfStream& stream) {
    const PdfDictionary& about = *stream.dictionary;
    const double width = file_.get(about, "Width").number().value_or(0),
                 height = file_.get(about, "Height").number().value_or(0);
    if (!(width >= 1) || !(height >= 1) || std::floor(width) * std::floor(height) > most_pixels) return {};
    Picture picture{{}, static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)};
    auto data = file_.decode(stream);
    if (!data) return {};

    const PdfObject filter = file_.get(about, "Filter");
    const PdfObject last = filter.array() && !filter.array()->empty() ? file_.resolved(filter.array()->back()) : filter;
    if (last.name() && (*last.name() == "DCTDecode" || *last.name() == "DCT")) {
        picture.asset = add_asset(document_, "image/jpeg", std::move(*data));
        return picture;
    }
    if (file_.get(about, "BitsPerComponent").number().value_or(8) != 8) return {};
    const int channels = channels_of(file_, file_.get(about, "ColorSpace"));
    const std::size_t pixels = std::size_t{picture.width} * picture.height;
    if (channels == 0 || data->size() / channels < pixels) return {};

    DecodedImage image{picture.width, picture.height, {}};
    image.rgba.reserve(4 * pixels);
    for (std::size_t i = 0; i != pixels; ++i) {
        const auto byte = [&](int channel) { return static_cast<std::uint8_t>((*data)[i * channels + channel]); };
        for (int channel = 0; channel != 3; ++channel) {
            int value = 0;
            if (channels == 1) value = byte(0);
            if (channels == 3) value = byte(channel);
            if (channels == 4) value = ((255 - byte(channel)) * (255 - byte(3)) + 127) / 255;
            image.rgba.push_back(static_cast<std::uint8_t>(value));
        }
        image.rgba.push_back(255);
    }
    auto png = encode_png(image);
    if (!png) return {};
    picture.asset = add_asset(document_, "image/png", std::move(*png));
    return picture;
}
