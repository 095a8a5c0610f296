/*
 * Decodes the first image of a GIF in memory to RGBA with giflib. The size comes from the screen
 * header; then a Gif feeds the bytes to the library through a callback, and the loop in decode
 * takes records in file order until it meets an image. A graphics control block on the way sets
 * the transparent index that read_rows needs, so this order matters. Pixels that nothing paints
 * stay zero, that is, transparent.
 */
#include <gif_lib.h>

#include <algorithm>
#include <cstring>

#include "pictures/bytes.h"
#include "pictures/formats.h"

namespace {

Result<PictureSize> size(std::string_view bytes) {
    if (bytes.size() < 10) return fail("the file ends too early");
    const LittleEndian from{bytes};
    return PictureSize{from.u16(6), from.u16(8)};
}

struct Gif {
    std::string_view left;
    GifFileType* file;

    // The library holds this as its user data and the callback advances left, so the object must
    // stay at its address. Near the end the callback hands over fewer bytes than asked for, which
    // the library takes as an error.
    explicit Gif(std::string_view bytes) : left(bytes) {
        const auto read = [](GifFileType* file, GifByteType* to, int count) {
            auto& left = static_cast<Gif*>(file->UserData)->left;
            const std::size_t taken = std::min<std::size_t>(count, left.size());
            std::memcpy(to, left.data(), taken);
            left.remove_prefix(taken);
            return static_cast<int>(taken);
        };
        file = DGifOpen(this, read, nullptr);
    }
    ~Gif() { DGifCloseFile(file, nullptr); }
    Gif(const Gif&) = delete;
};

bool read_rows(Gif& gif, int transparent, DecodedImage& image) {
    const GifImageDesc place = gif.file->Image;
    const ColorMapObject* colors = place.ColorMap ? place.ColorMap : gif.file->SColorMap;
    if (!colors || place.Width <= 0) return false;
    std::vector<GifPixelType> row(place.Width);
    // Interlaced rows come in four passes.
    constexpr int starts[] = {0, 4, 2, 1}, steps[] = {8, 8, 4, 2};
    // Ten interlaced rows arrive as 0 and 8, then 4, then 2 and 6, then 1, 3, 5, 7 and 9.
    for (int pass = 0; pass != (place.Interlace ? 4 : 1); ++pass)
        for (int y = place.Interlace ? starts[pass] : 0; y < place.Height; y += place.Interlace ? steps[pass] : 1) {
            if (DGifGetLine(gif.file, row.data(), place.Width) == GIF_ERROR) return false;
            for (int x = 0; x != place.Width; ++x) {
                const std::uint32_t column = place.Left + x, line = place.Top + y;
                // The image may reach beyond the screen: such pixels are skipped, as are indexes
                // past the palette. NO_TRANSPARENT_COLOR is -1, which no index equals.
                if (row[x] == transparent || row[x] >= colors->ColorCount || column >= image.width ||
                    line >= image.height)
                    continue;
                const GifColorType color = colors->Colors[row[x]];
                const std::uint8_t pixel[] = {color.Red, color.Green, color.Blue, 255};
                std::copy_n(pixel, 4, image.rgba.data() + 4 * (std::size_t{image.width} * line + column));
            }
        }
    return true;
}

// The first picture; others would move.
Result<DecodedImage> decode(std::string_view bytes) {
    const auto size = ::size(bytes);
    if (!size) return fail(size.error());
    Gif gif(bytes);
    if (!gif.file) return fail("the file is damaged");
    DecodedImage image{
        size->width, size->height, std::vector<std::uint8_t>(std::size_t{4} * size->width * size->height)};
    int transparent = NO_TRANSPARENT_COLOR;
    for (GifRecordType record; DGifGetRecordType(gif.file, &record) != GIF_ERROR && record != TERMINATE_RECORD_TYPE;) {
        if (record == IMAGE_DESC_RECORD_TYPE) {
            if (DGifGetImageDesc(gif.file) == GIF_ERROR || !read_rows(gif, transparent, image)) break;
            return image;
        }
        int kind;
        GifByteType* block = nullptr;
        if (record != EXTENSION_RECORD_TYPE || DGifGetExtension(gif.file, &kind, &block) == GIF_ERROR) break;
        GraphicsControlBlock control;
        if (kind == GRAPHICS_EXT_FUNC_CODE && block && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK)
            transparent = control.TransparentColor;
        // The remaining sub-blocks must be read before the next record; block becomes null after
        // the last.
        while (block)
            if (DGifGetExtensionNext(gif.file, &block) == GIF_ERROR) return fail("the file is damaged");
    }
    return fail("the file is damaged");
}

}  // namespace

const PictureFormat gif_format{
    1 << 14, [](std::string_view bytes) { return bytes.starts_with("GIF8"); }, size, in_rgba8<decode>};
