// Portable bitmaps, greymaps and pixmaps: P1 to P6.
#include <algorithm>
#include <optional>

#include "pictures/formats.h"

namespace {

struct Reader {
    std::string_view left;

    // The next whole number; comments may stand before it.
    std::optional<std::uint32_t> number() {
        while (!left.empty() && !is_digit(left[0])) {
            const bool comment = left[0] == '#';
            // A comment goes up to its line end, which the next turn drops as a non-digit. Without
            // a line end, min takes all that is left.
            left.remove_prefix(comment ? std::min(left.find('\n'), left.size()) : 1);
        }
        if (left.empty()) return {};
        std::uint32_t value = 0;
        // Once the value reaches a million, further digits are passed over but not added, so it
        // cannot overflow: 123456789 gives 1234567.
        for (; !left.empty() && is_digit(left[0]); left.remove_prefix(1))
            if (value < 1'000'000) value = value * 10 + (left[0] - '0');
        return value;
    }
    static bool is_digit(char c) { return c >= '0' && c <= '9'; }
};

struct Header {
    char kind;
    PictureSize size;
    std::uint32_t most = 1;  // the value that is white
    std::string_view pixels;

    bool is_text() const { return kind <= '3'; }
    int channels() const { return kind == '3' || kind == '6' ? 3 : 1; }
    bool is_bitmap() const { return kind == '1' || kind == '4'; }
};

// Needs at least two bytes, which the test in pnm_format makes sure of. Bitmaps state no white
// value and keep 1; for the other kinds a missing one becomes 0 and fails.
Result<Header> read_header(std::string_view bytes) {
    Reader reader{bytes.substr(2)};
    const auto width = reader.number(), height = reader.number();
    Header header{bytes[1], {width.value_or(0), height.value_or(0)}, 1, {}};
    if (!header.is_bitmap()) header.most = reader.number().value_or(0);
    if (header.most == 0 || header.most > 65535 || reader.left.empty()) return fail("the file is damaged");
    // Just one character separates the header from the pixels. Skipping more could eat raw samples
    // that look like spaces.
    header.pixels = reader.left.substr(1);
    return header;
}

Result<PictureSize> size(std::string_view bytes) {
    const auto header = read_header(bytes);
    if (!header) return fail(header.error());
    return header->size;
}

Result<DecodedImage> decode(std::string_view bytes) {
    const auto header = read_header(bytes);
    if (!header) return fail(header.error());
    const auto [width, height] = header->size;
    // The loop below writes three bytes of each pixel, so the fourth stays 255, which is opaque.
    DecodedImage image{width, height, std::vector<std::uint8_t>(std::size_t{4} * width * height, 255)};
    Reader text{header->pixels};
    // Rows of P4 start on whole bytes: a width of 10 takes (10 + 7) / 8 = 2.
    const std::size_t bytes_each = header->most > 255 ? 2 : 1, bit_row = (width + std::size_t{7}) / 8;
    std::size_t at = 0;
    const auto byte = [&](std::size_t i) {
        return i < header->pixels.size() ? std::uint32_t{static_cast<std::uint8_t>(header->pixels[i])} : 0;
    };
    // Only P4 uses x and y. For the others each call moves on by one sample, so it has to be
    // called once per sample, in the order of the file.
    const auto value = [&](std::uint32_t x, std::uint32_t y) -> std::uint32_t {
        // The leftmost pixel is the highest bit, and a set bit is black. For x = 10 the second
        // byte of the row is shifted by 2.
        if (header->kind == '4') return byte(bit_row * y + x / 8) << x % 8 & 128 ? 0 : 1;
        if (header->kind == '1') {  // digits may stand without spaces
            while (!text.left.empty() && !Reader::is_digit(text.left[0])) text.left.remove_prefix(1);
            if (text.left.empty()) return 1;
            const bool black = text.left[0] == '1';
            text.left.remove_prefix(1);
            return !black;
        }
        if (header->is_text()) return text.number().value_or(0);
        at += bytes_each;
        return bytes_each == 2 ? byte(at - 2) << 8 | byte(at - 1) : byte(at - 1);
    };
    std::uint8_t* to = image.rgba.data();
    // Gray kinds read one sample and copy it to green and blue. With a white value of 15, a 7
    // becomes 7 * 255 / 15 = 119; larger samples than the white value count as white.
    for (std::uint32_t y = 0; y != height; ++y)
        for (std::uint32_t x = 0; x != width; ++x, to += 4)
            for (int channel = 0; channel != 3; ++channel)
                to[channel] =
                    channel < header->channels() ? std::min(value(x, y), header->most) * 255 / header->most : to[0];
    return image;
}

}  // namespace

const PictureFormat pnm_format{
    8,
    [](std::string_view bytes) {
        return bytes.size() > 3 && bytes[0] == 'P' && bytes[1] >= '1' && bytes[1] <= '6' &&
               (bytes[2] == '\n' || bytes[2] == ' ' || bytes[2] == '\r' || bytes[2] == '\t');
    },
    size, in_rgba8<decode>};
