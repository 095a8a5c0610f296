#include <algorithm>

#include "pictures/bytes.h"
#include "pictures/encode.h"

namespace {

enum Type { u16 = 3, u32 = 4, fraction = 5 };

}  // namespace

// One uncompressed picture with four samples a pixel.
Result<std::string> encode_tiff(const DecodedImage& image) {
    constexpr std::uint32_t header = 8, entries = 14, samples = 4, strip_bytes = 1'000'000;
    const std::uint64_t row = std::uint64_t{samples} * image.width, size = row * image.height;
    if (size > UINT32_MAX - strip_bytes) return fail(tr("the picture is too large for a TIFF file"));
    const auto rows = static_cast<std::uint32_t>((strip_bytes + row - 1) / row);
    const std::uint32_t strips = (image.height + rows - 1) / rows;

    // What does not fit into an entry stands behind the entries.
    constexpr std::uint32_t values = header + 2 + 12 * entries + 4, resolution = values + 2 * 2 * samples;
    const std::uint32_t offsets = resolution + 8, counts = offsets + 4 * strips, pixels = counts + 4 * strips;
    std::string file;
    file.reserve(pixels + size);
    const auto put16 = [&](std::uint32_t value) { file += little_endian(value, 2); };
    const auto put32 = [&](std::uint32_t value) { file += little_endian(value, 4); };
    file.append("II*\0", 4);
    put32(header);
    put16(entries);
    const auto entry = [&](std::uint32_t tag, Type type, std::uint32_t count, std::uint32_t value) {
        put16(tag);
        put16(type);
        put32(count);
        put32(value);
    };
    entry(256, u32, 1, image.width);
    entry(257, u32, 1, image.height);
    entry(258, u16, samples, values);  // eight bits each
    entry(259, u16, 1, 1);             // not compressed
    entry(262, u16, 1, 2);             // red, green and blue
    entry(273, u32, strips, strips == 1 ? pixels : offsets);
    entry(277, u16, 1, samples);
    entry(278, u32, 1, rows);
    entry(279, u32, strips, strips == 1 ? static_cast<std::uint32_t>(size) : counts);
    entry(282, fraction, 1, resolution);
    entry(283, fraction, 1, resolution);
    entry(296, u16, 1, 1);                           // the resolution has no unit
    entry(338, u16, 1, 2);                           // the fourth sample is alpha, not multiplied into the others
    entry(339, u16, samples, values + 2 * samples);  // whole numbers
    put32(0);
    for (std::uint32_t i = 0; i != samples; ++i) put16(8);
    for (std::uint32_t i = 0; i != samples; ++i) put16(1);
    put32(1);
    put32(1);
    for (std::uint32_t i = 0; i != strips; ++i) put32(static_cast<std::uint32_t>(pixels + i * rows * row));
    for (std::uint32_t i = 0; i != strips; ++i)
        put32(static_cast<std::uint32_t>(std::min<std::uint64_t>(rows, image.height - i * rows) * row));
    file.append(reinterpret_cast<const char*>(image.rgba.data()), size);
    return file;
}
