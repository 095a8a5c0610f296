/*
 * Decodes PNG files held in memory through libpng: whole pictures, pictures halved row by row, or
 * just the color profile. A Reader ties libpng to a Source, which hands out the bytes and keeps
 * the error message. An error jumps back to the setjmp in read_pixels, read_rows or read_profile;
 * these then return false, and their callers make a failure or an empty profile of it. read_header
 * has to run after that setjmp and before pixels are read.
 */
#include <png.h>

#include <bit>
#include <csetjmp>
#include <cstring>

#include "pictures/bytes.h"
#include "pictures/formats.h"
#include "pictures/halved_rows.h"

namespace {

constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);

struct Source {
    std::string_view left;
    std::string error = "there is not enough memory";  // until the library says something else
};

// libpng must not get control back after an error, so this jumps to the setjmp of the running read
// function. No destructors run on the way. The message goes into the Source first, which outlives
// the jump.
[[noreturn]] void on_error(png_structp png, png_const_charp message) {
    static_cast<Source*>(png_get_error_ptr(png))->error = message;
    png_longjmp(png, 1);
}
// Without a function here, libpng would print its warnings on stderr.
void on_warning(png_structp, png_const_charp) {}
void read_bytes(png_structp png, png_bytep to, std::size_t count) {
    std::string_view& left = static_cast<Source*>(png_get_io_ptr(png))->left;
    // png_error does not return, so the copy below runs only when enough bytes are left.
    if (count > left.size()) png_error(png, "the file ends too early");
    std::memcpy(to, left.data(), count);
    left.remove_prefix(count);
}

Result<PictureSize> size(std::string_view bytes) {
    // Eight bytes of signature and four of chunk length stand before the name at 12, and the two
    // sizes end at byte 24.
    if (bytes.size() < 24 || bytes.substr(12, 4) != "IHDR") return fail("the file ends too early");
    const BigEndian from{bytes};
    return PictureSize{from.u32(16), from.u32(20)};
}

// The block that a profile, a camera or an editor left. The library keeps it until the file is closed.
void read_metadata(png_structp png, png_infop info, RasterMetadata& about) {
    png_charp name = nullptr;
    int method = 0;
    png_bytep bytes = nullptr;
    png_uint_32 size = 0;
    if (png_get_iCCP(png, info, &name, &method, &bytes, &size))
        about.icc.assign(reinterpret_cast<const char*>(bytes), size);
    if (png_get_eXIf_1(png, info, &size, &bytes)) about.exif.assign(reinterpret_cast<const char*>(bytes), size);
    png_textp texts = nullptr;
    const int count = png_get_text(png, info, &texts, nullptr);
    // Only texts stored before the pixels are found, since no later chunks have been read by now.
    // If the key comes twice, the last one wins.
    for (int i = 0; i != count; ++i)
        if (std::string_view(texts[i].key) == "XML:com.adobe.xmp") about.xmp = texts[i].text;
}

void read_header(png_structp png, png_infop info, Samples wanted) {
    // The limits have to be set before png_read_info, which checks the size in the header against
    // them.
    png_set_user_limits(png, DecodeLimits().width, DecodeLimits().height);
    png_set_chunk_malloc_max(png, 64 << 20);
    png_read_info(png, info);
    // Palettes become RGB, grays of fewer than 8 bits get 8, and a transparent color becomes an
    // alpha channel.
    png_set_expand(png);
    if (wanted != Samples::rgba8) return;
    // Together these make exactly four bytes a pixel, which the row buffer in read_rows counts on.
    // Pictures without alpha get 255.
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, 0xff, PNG_FILLER_AFTER);
}

// Everything that may be jumped over lives outside.
bool read_pixels(png_structp png, png_infop info, Samples wanted, PictureFile& file, std::vector<png_bytep>& rows) {
    if (!info || setjmp(png_jmpbuf(png))) return false;
    read_header(png, info, wanted);
    if (wanted != Samples::rgba8) {
        read_metadata(png, info, file.about);
        // PNG stores 16-bit samples with the high byte first. Samples of 8 bits are left alone by
        // this.
        if constexpr (std::endian::native == std::endian::little) png_set_swap(png);
    }
    png_set_interlace_handling(png);
    // From here on the library describes the rows as converted, not as stored: a palette picture
    // now reports RGB.
    png_read_update_info(png, info);
    const int color = png_get_color_type(png, info);
    file.image =
        picture_of(png_get_image_width(png, info), png_get_image_height(png, info),
                   png_get_bit_depth(png, info) == 16 ? SampleKind::u16 : SampleKind::u8,
                   color & PNG_COLOR_MASK_COLOR ? PixelModel::rgb : PixelModel::gray, color & PNG_COLOR_MASK_ALPHA)
            .image;
    rows.resize(file.image.height);
    const std::size_t row = png_get_rowbytes(png, info);
    // The rows lie one behind the other. Ten pixels of 16-bit RGB take 60 bytes, so row 2 starts
    // at byte 120.
    for (std::size_t y = 0; y != rows.size(); ++y) rows[y] = file.image.samples.bytes.data() + row * y;
    png_read_image(png, rows.data());
    png_read_end(png, nullptr);
    return true;
}

bool read_rows(png_structp png, png_infop info, int halvings, std::optional<HalvedRows>& halved,
               std::vector<std::uint8_t>& row) {
    if (!info || setjmp(png_jmpbuf(png))) return false;
    read_header(png, info, Samples::rgba8);
    png_read_update_info(png, info);
    const std::uint32_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    halved.emplace(width, height, halvings);
    row.resize(std::size_t{4} * width);
    for (std::uint32_t y = 0; y != height; ++y) {
        // One call gives a finished row only without interlacing, so decode_halved sends
        // interlaced files through decode instead.
        png_read_row(png, row.data(), nullptr);
        halved->add(row.data());
    }
    png_read_end(png, nullptr);
    return true;
}

struct Reader {
    Source source;
    // Has to stay behind source, whose address it takes, and before info, which is made from it.
    // If either cannot be made, info is null and the read functions return false with the message
    // Source began with.
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &source, on_error, on_warning);
    png_infop info = png_create_info_struct(png);

    explicit Reader(std::string_view bytes) : source{bytes} { png_set_read_fn(png, &source, read_bytes); }
    ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }
    // libpng keeps the address of source, so a copy would read from and report to the other
    // object.
    Reader(const Reader&) = delete;
};

Result<PictureFile> decode(std::string_view bytes, Samples wanted) {
    Reader reader(bytes);
    PictureFile file;
    std::vector<png_bytep> rows;
    if (!read_pixels(reader.png, reader.info, wanted, file, rows)) return fail(reader.source.error);
    return file;
}

Result<DecodedImage> decode_halved(std::string_view bytes, int times) {
    // The header's 13 bytes start at 16, and the last of them, at 28, tells whether the picture is
    // interlaced.
    constexpr std::size_t interlaced = 28;
    if (BigEndian{bytes}.byte(interlaced)) {  // its rows come several times
        auto whole = decode(bytes, Samples::rgba8);
        if (!whole) return fail(whole.error());
        return halved(rgba8_image(std::move(*whole)), times);
    }
    Reader reader(bytes);
    std::optional<HalvedRows> rows;
    std::vector<std::uint8_t> row;
    if (!read_rows(reader.png, reader.info, times, rows, row)) return fail(reader.source.error);
    return rows->take();
}

bool read_profile(png_structp png, png_infop info, RasterMetadata& about) {
    if (!info || setjmp(png_jmpbuf(png))) return false;
    // This stops at the first pixel data, so nothing is decompressed into an image.
    read_header(png, info, Samples::own);
    read_metadata(png, info, about);
    return true;
}

std::string profile(std::string_view bytes) {
    Reader reader(bytes);
    RasterMetadata about;
    return read_profile(reader.png, reader.info, about) ? std::move(about.icc) : "";
}

}  // namespace

const PictureFormat png_format{
    8 * 1032, [](std::string_view bytes) { return bytes.starts_with(signature); }, size, decode, decode_halved,
    profile};
