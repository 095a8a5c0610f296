#include "pictures/exif.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

constexpr std::string_view marker("Exif\0\0", 6);
constexpr std::uint32_t orientation_tag = 274;
constexpr std::size_t most_entries = 1024;

// A TIFF structure: offsets count from its start, numbers have its byte order.
class Tiff {
public:
    explicit Tiff(std::string_view exif) : start_(exif.starts_with(marker) ? marker.size() : 0), bytes_(exif) {
        bytes_.remove_prefix(start_);
    }

    struct Entry {
        std::uint32_t tag, type;
        std::size_t value;  // where it stands
    };
    std::vector<Entry> first_entries() {
        if (bytes_.size() < 8 || bytes_[0] != bytes_[1] || (bytes_[0] != 'I' && bytes_[0] != 'M')) return {};
        little_ = bytes_[0] == 'I';
        return number(2, 2) == 42 ? entries(number(4, 4)) : std::vector<Entry>();
    }
    std::uint32_t number(std::size_t at, std::size_t size) const {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i != size; ++i)
            value = value << 8 | static_cast<std::uint8_t>(bytes_[little_ ? at + size - 1 - i : at + i]);
        return value;
    }
    std::size_t in_block(std::size_t at) const { return start_ + at; }
    bool is_little() const { return little_; }

private:
    bool holds(std::size_t at, std::size_t size) const { return at <= bytes_.size() && size <= bytes_.size() - at; }

    std::vector<Entry> entries(std::size_t at) const {
        constexpr std::uint32_t sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
        std::vector<Entry> found;
        if (!holds(at, 2)) return found;
        const std::size_t count = std::min<std::size_t>(number(at, 2), most_entries);
        for (std::size_t i = 0; i != count; ++i) {
            const std::size_t entry = at + 2 + 12 * i;
            if (!holds(entry, 8)) break;
            const std::uint32_t type = number(entry + 2, 2);
            const std::uint64_t size = std::uint64_t{type < std::size(sizes) ? sizes[type] : 0} * number(entry + 4, 4);
            if (size == 0 || !holds(entry + 8, size > 4 ? 4 : size)) continue;
            const std::size_t value = size > 4 ? number(entry + 8, 4) : entry + 8;
            if (holds(value, size)) found.push_back({number(entry, 2), type, value});
        }
        return found;
    }

    std::size_t start_;
    std::string_view bytes_;
    bool little_ = true;
};

// Gives each block that stands before the pixels of a JPEG file, with its marker, until one is taken.
template <class Take>
void visit_jpeg_segments(std::string_view file, Take take) {
    if (!file.starts_with("\xff\xd8")) return;
    const auto byte = [&](std::size_t at) { return static_cast<std::uint8_t>(file[at]); };
    for (std::size_t at = 2; at + 4 <= file.size() && byte(at) == 0xff;) {
        const int kind = byte(at + 1);
        if (kind == 0xff) {  // padding
            ++at;
            continue;
        }
        if (kind == 0xda || kind == 0xd9) return;  // the pixels begin
        const std::size_t size = byte(at + 2) << 8 | byte(at + 3);
        if (take(kind, file.substr(at + 4, size < 2 ? 0 : size - 2))) return;
        at += 2 + size;
    }
}

constexpr int exif_marker = 0xe1;

std::string_view jpeg_exif(std::string_view file) {
    std::string_view found;
    visit_jpeg_segments(file, [&](int kind, std::string_view segment) {
        if (kind != exif_marker || !segment.starts_with(marker)) return false;
        found = segment;
        return true;
    });
    return found;
}

}  // namespace

std::optional<Orientation> read_exif(std::string_view exif) {
    std::optional<Orientation> found;
    Tiff tiff(exif);
    for (const auto& [tag, type, value] : tiff.first_entries()) {
        if (tag != orientation_tag) continue;
        switch (type) {
            case 1:
            case 7: found = tiff.number(value, 1); break;
            case 3: found = tiff.number(value, 2); break;
            case 4: found = tiff.number(value, 4) & 0xffff; break;
            default: found.reset();
        }
    }
    return found;
}

std::string reset_exif_orientation(std::string_view exif) {
    std::string upright(exif);
    Tiff tiff(exif);
    for (const auto& [tag, type, value] : tiff.first_entries()) {
        if (tag != orientation_tag || type != 3) continue;
        const std::size_t at = tiff.in_block(value);
        upright[at] = tiff.is_little() ? 1 : 0;
        upright[at + 1] = tiff.is_little() ? 0 : 1;
    }
    return upright;
}

RasterImage upright(RasterImage stored, Orientation orientation) {
    if (orientation < 2 || orientation > 8) return stored;
    const std::size_t width = stored.width, height = stored.height;
    const bool turned = orientation >= 5;
    RasterImage image{
        {stored.samples.kind, std::vector<std::uint8_t>(stored.samples.bytes.size())},
        turned ? stored.height : stored.width,
        turned ? stored.width : stored.height,
        stored.has_alpha,
        stored.model};
    const std::size_t pixel = stored.channels() * size_of(stored.samples.kind);
    const bool from_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    const bool from_below = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    const std::uint8_t* from = stored.samples.bytes.data();
    for (std::size_t row = 0; row != height; ++row)
        for (std::size_t column = 0; column != width; ++column, from += pixel) {
            const std::size_t x = from_right ? width - 1 - column : column, y = from_below ? height - 1 - row : row;
            const std::size_t at = turned ? x * height + y : y * width + x;
            std::copy_n(from, pixel, image.samples.bytes.data() + pixel * at);
        }
    return image;
}

DecodedImage upright(DecodedImage stored, Orientation orientation) {
    RasterImage image{{SampleKind::u8, std::move(stored.rgba)}, stored.width, stored.height, true};
    image = upright(std::move(image), orientation);
    return {image.width, image.height, std::move(image.samples.bytes)};
}

RasterMetadata jpeg_metadata(std::string_view file) {
    constexpr std::string_view xmp("http://ns.adobe.com/xap/1.0/\0", 29), icc("ICC_PROFILE\0", 12),
        photoshop("Photoshop 3.0\0", 14);
    RasterMetadata about;
    visit_jpeg_segments(file, [&](int kind, std::string_view segment) {
        if (kind == exif_marker && segment.starts_with(marker) && about.exif.empty()) about.exif = segment;
        if (kind == exif_marker && segment.starts_with(xmp)) about.xmp = segment.substr(xmp.size());
        // Long profiles come in several parts, each with its number.
        if (kind == 0xe2 && segment.starts_with(icc) && segment.size() > 14) about.icc += segment.substr(14);
        if (kind == 0xed && segment.starts_with(photoshop)) about.iptc = segment.substr(photoshop.size());
        return false;
    });
    return about;
}

Orientation picture_orientation(std::string_view file) {
    const int found = read_exif(jpeg_exif(file)).value_or(1);
    return found >= 1 && found <= 8 ? found : 1;
}

std::string reset_picture_orientation(std::string file) {
    const std::string_view exif = jpeg_exif(file);
    if (exif.empty()) return file;
    return file.replace(exif.data() - file.data(), exif.size(), reset_exif_orientation(exif));
}
