// Targa pictures. They have no mark at their start, so that only those who know the kind can ask for them.
#include <algorithm>

#include "pictures/bytes.h"
#include "pictures/formats.h"

namespace {

enum Kind : std::uint32_t { palette = 1, color = 2, gray = 3 };
constexpr std::uint32_t in_runs = 8;  // added to the kind
constexpr std::size_t header_size = 18;

struct Targa {
    LittleEndian from;
    std::uint32_t kind, bits, first_color, colors, color_bits;

    explicit Targa(std::string_view bytes)
        : from{bytes},
          kind(from.byte(2)),
          bits(from.byte(16)),
          first_color(from.u16(3)),
          colors(from.u16(5)),
          color_bits(from.byte(7)) {}

    std::size_t table() const { return header_size + from.byte(0); }
    std::size_t pixels() const { return table() + std::size_t{colors} * ((color_bits + 7) / 8); }

    void put(std::size_t at, std::uint32_t size, std::uint8_t* to) const {
        const auto part = [](std::uint32_t value) { return static_cast<std::uint8_t>((value & 31) * 255 / 31); };
        to[3] = 255;
        if (size <= 8) {
            to[0] = to[1] = to[2] = static_cast<std::uint8_t>(from.byte(at));
        } else if (size <= 16) {
            const std::uint32_t value = from.u16(at);
            to[0] = part(value >> 10);
            to[1] = part(value >> 5);
            to[2] = part(value);
        } else {
            for (int i = 0; i != 3; ++i) to[i] = static_cast<std::uint8_t>(from.byte(at + 2 - i));
            if (size == 32) to[3] = static_cast<std::uint8_t>(from.byte(at + 3));
        }
    }
};

Result<PictureSize> size(std::string_view bytes) {
    const Targa targa(bytes);
    bool known = false;
    switch (targa.kind & ~in_runs) {
        case palette: known = targa.from.byte(1) == 1 && targa.bits == 8; break;
        case color: known = targa.bits >= 15 && targa.bits <= 32; break;
        case gray: known = targa.bits == 8; break;
        default: break;
    }
    if (bytes.size() < header_size || !known) return fail("this is no Targa picture that can be read");
    return PictureSize{targa.from.u16(12), targa.from.u16(14)};
}

Result<DecodedImage> decode(std::string_view bytes) {
    const auto size = ::size(bytes);
    if (!size) return fail(size.error());
    const Targa targa(bytes);
    const auto [width, height] = *size;
    DecodedImage image{width, height, std::vector<std::uint8_t>(std::size_t{4} * width * height)};
    const std::uint32_t arrangement = targa.from.byte(17), pixel_size = (targa.bits + 7) / 8;
    const bool from_right = arrangement & 16, from_top = arrangement & 32;
    std::size_t at = targa.pixels();
    const auto set = [&](std::size_t index) {
        const std::size_t x = index % width, y = index / width;
        std::uint8_t* to =
            image.rgba.data() + 4 * ((from_top ? y : height - 1 - y) * width + (from_right ? width - 1 - x : x));
        if ((targa.kind & ~in_runs) != palette) return targa.put(at, targa.bits, to);
        const std::size_t color = targa.from.byte(at) - std::min(targa.first_color, targa.from.byte(at));
        targa.put(targa.table() + color * ((targa.color_bits + 7) / 8), targa.color_bits, to);
    };
    for (std::size_t i = 0, count = std::size_t{width} * height; i < count;) {
        if (at >= bytes.size()) return fail("the file ends too early");
        const std::uint32_t head = targa.kind & in_runs ? targa.from.byte(at++) : 0;
        for (std::uint32_t left = (head & 127) + 1; left && i < count; --left, ++i) {
            set(i);
            if (!(head & 128)) at += pixel_size;
        }
        if (head & 128) at += pixel_size;
    }
    return image;
}

}  // namespace

const PictureFormat tga_format{1 << 10, [](std::string_view) { return false; }, size, in_rgba8<decode>};
