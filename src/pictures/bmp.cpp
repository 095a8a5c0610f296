// Windows bitmaps, and the icons that are made of them.
#include <algorithm>
#include <cstdlib>

#include "pictures/bytes.h"
#include "pictures/formats.h"

namespace {

enum Compression : std::uint32_t { none, rle8, rle4, masked, masked_with_alpha = 6 };

struct Bitmap {
    LittleEndian from;
    std::size_t colors = 0, color_size = 4, pixels = 0;
    std::uint32_t width = 0, height = 0, bits = 0, compression = none;
    bool top_first = false;
    std::uint32_t masks[4] = {0xff0000, 0xff00, 0xff, 0};  // red, green, blue, alpha

    std::size_t row_size() const { return (std::size_t{width} * bits + 31) / 32 * 4; }
    std::uint8_t* row(DecodedImage& image, std::uint32_t y) const {
        return image.rgba.data() + std::size_t{4} * width * (top_first ? y : height - 1 - y);
    }
    void set(std::uint8_t* to, std::uint32_t index) const {
        const std::size_t color = colors + index * color_size;
        for (int channel = 0; channel != 3; ++channel)
            to[channel] = static_cast<std::uint8_t>(from.byte(color + 2 - channel));
        to[3] = 255;
    }
};

// The header that follows the file's own, or stands alone in an icon, where the pixels follow the colors.
Result<Bitmap> read_header(std::string_view bytes, std::size_t at, std::size_t pixels) {
    const LittleEndian from{bytes};
    Bitmap made{.from = from, .pixels = pixels};
    const std::uint32_t size = from.u32(at);
    if (size < 12 || at > bytes.size() || size > bytes.size() - at) return fail("the file ends too early");
    std::uint32_t used = 0;
    if (size == 12) {
        made.width = from.u16(at + 4);
        made.height = from.u16(at + 6);
        made.bits = from.u16(at + 10);
        made.color_size = 3;
    } else {
        const auto height = static_cast<std::int32_t>(from.u32(at + 8));
        made.width = from.u32(at + 4);
        made.height = static_cast<std::uint32_t>(std::abs(std::int64_t{height}));
        made.top_first = height < 0;
        made.bits = from.u16(at + 14);
        made.compression = from.u32(at + 16);
        used = from.u32(at + 32);
    }
    constexpr std::uint32_t known_bits[] = {1, 2, 4, 8, 16, 24, 32};
    if (!std::ranges::count(known_bits, made.bits)) return fail("an unknown kind of bitmap");
    made.colors = at + size;
    if (made.bits == 16) {
        made.masks[0] = 0x7c00;
        made.masks[1] = 0x3e0;
        made.masks[2] = 0x1f;
    }
    if (made.compression == masked || made.compression == masked_with_alpha) {
        const int count = made.compression == masked_with_alpha || size >= 56 ? 4 : 3;
        for (int i = 0; i != count; ++i) made.masks[i] = from.u32(at + 40 + 4 * i);
        if (size == 40) made.colors += 4 * count;
    }
    if (pixels == 0)
        made.pixels = made.colors + (made.bits > 8 ? 0 : (used ? used : 1u << made.bits) * made.color_size);
    return made;
}

// Runs of one color, and pixels as they are.
void decode_runs(const Bitmap& bitmap, DecodedImage& image) {
    std::size_t at = bitmap.pixels;
    std::uint32_t x = 0, y = 0;
    const auto add = [&](std::uint32_t index) {
        if (x < bitmap.width && y < bitmap.height) bitmap.set(bitmap.row(image, y) + 4 * x, index);
        ++x;
    };
    const bool half = bitmap.compression == rle4;  // two pixels a byte
    const auto pixel = [&](std::uint32_t byte, std::uint32_t i) {
        if (!half) return byte;
        return i % 2 ? byte & 15 : byte >> 4;
    };
    while (at < bitmap.from.bytes.size() && y < bitmap.height) {
        const std::uint32_t count = bitmap.from.byte(at), value = bitmap.from.byte(at + 1);
        at += 2;
        if (count) {
            for (std::uint32_t i = 0; i != count; ++i) add(pixel(value, i));
        } else if (value == 0) {
            x = 0;
            ++y;
        } else if (value == 1) {
            return;
        } else if (value == 2) {
            x += bitmap.from.byte(at);
            y += bitmap.from.byte(at + 1);
            at += 2;
        } else {
            for (std::uint32_t i = 0; i != value; ++i) add(pixel(bitmap.from.byte(at + (half ? i / 2 : i)), i));
            at += ((half ? (value + 1) / 2 : value) + 1) / 2 * 2;
        }
    }
}

DecodedImage decode_pixels(const Bitmap& bitmap) {
    DecodedImage image{bitmap.width, bitmap.height, {}};
    image.rgba.resize(std::size_t{4} * image.width * image.height);
    if (bitmap.compression == rle8 || bitmap.compression == rle4) {
        decode_runs(bitmap, image);
        return image;
    }
    const auto part = [](std::uint32_t value, std::uint32_t mask) {
        return static_cast<std::uint8_t>(std::uint64_t{value & mask} * 255 / mask);
    };
    for (std::uint32_t y = 0; y != bitmap.height; ++y) {
        std::uint8_t* to = bitmap.row(image, y);
        const std::size_t row = bitmap.pixels + bitmap.row_size() * y;
        for (std::uint32_t x = 0; x != bitmap.width; ++x, to += 4) {
            if (bitmap.bits <= 8) {
                const std::uint32_t bit = x * bitmap.bits;
                bitmap.set(
                    to, bitmap.from.byte(row + bit / 8) >> (8 - bitmap.bits - bit % 8) & ((1 << bitmap.bits) - 1));
                continue;
            }
            const std::uint32_t value = bitmap.from.u32(row + std::size_t{x} * bitmap.bits / 8);
            to[3] = 255;
            for (int channel = 0; channel != 4; ++channel)
                if (bitmap.masks[channel]) to[channel] = part(value, bitmap.masks[channel]);
        }
    }
    return image;
}

Result<Bitmap> read_file(std::string_view bytes) { return read_header(bytes, 14, LittleEndian{bytes}.u32(10)); }

Result<PictureSize> bmp_size(std::string_view bytes) {
    const auto bitmap = read_file(bytes);
    if (!bitmap) return fail(bitmap.error());
    return PictureSize{bitmap->width, bitmap->height};
}
Result<DecodedImage> decode_bmp(std::string_view bytes) {
    const auto bitmap = read_file(bytes);
    if (!bitmap) return fail(bitmap.error());
    return decode_pixels(*bitmap);
}

// The largest picture of an icon, and of those the one with the most colors.
std::string_view best_picture(std::string_view bytes) {
    const LittleEndian from{bytes};
    std::pair<std::uint32_t, std::uint32_t> best;
    std::string_view found;
    for (std::uint32_t i = 0; i != from.u16(4); ++i) {
        const std::size_t entry = 6 + 16 * i, start = from.u32(entry + 12);
        const std::uint32_t width = from.byte(entry) ? from.byte(entry) : 256;
        const std::pair rank{width, from.u16(entry + 6)};
        if (start >= bytes.size() || rank < best) continue;
        best = rank;
        found = bytes.substr(start, from.u32(entry + 8));
    }
    return found;
}
bool is_png(std::string_view bytes) { return png_format.matches(bytes); }

Result<PictureSize> ico_size(std::string_view bytes) {
    const std::string_view picture = best_picture(bytes);
    if (is_png(picture)) return png_format.size(picture);
    const auto bitmap = read_header(picture, 0, 0);
    if (!bitmap) return fail(bitmap.error());
    return PictureSize{bitmap->width, bitmap->height / 2};
}
Result<DecodedImage> decode_ico(std::string_view bytes) {
    const std::string_view picture = best_picture(bytes);
    if (is_png(picture)) {
        auto file = png_format.decode(picture, Samples::rgba8);
        if (!file) return fail(file.error());
        return rgba8_image(std::move(*file));
    }
    auto bitmap = read_header(picture, 0, 0);
    if (!bitmap) return fail(bitmap.error());
    // The lower half is a mask of one bit a pixel: what it sets is clear.
    bitmap->height /= 2;
    if (bitmap->bits == 32) bitmap->masks[3] = 0xff000000;
    DecodedImage image = decode_pixels(*bitmap);
    const std::size_t mask = bitmap->pixels + bitmap->row_size() * bitmap->height;
    // Icons without an alpha channel may have 32 bits a pixel too, and leave all of it at zero.
    if (bitmap->bits == 32)
        for (std::size_t i = 3; i < image.rgba.size(); i += 4)
            if (image.rgba[i] != 0) return image;
    const std::size_t mask_row = (std::size_t{image.width} + 31) / 32 * 4;
    for (std::uint32_t y = 0; y != image.height; ++y)
        for (std::uint32_t x = 0; x != image.width; ++x)
            bitmap->row(image, y)[4 * x + 3] = bitmap->from.byte(mask + mask_row * y + x / 8) << x % 8 & 128 ? 0 : 255;
    return image;
}

}  // namespace

const PictureFormat bmp_format{
    1 << 10, [](std::string_view bytes) { return bytes.starts_with("BM"); }, bmp_size, in_rgba8<decode_bmp>};
const PictureFormat ico_format{
    1 << 14, [](std::string_view bytes) { return bytes.starts_with(std::string_view("\0\0\1\0", 4)); }, ico_size,
    in_rgba8<decode_ico>};
