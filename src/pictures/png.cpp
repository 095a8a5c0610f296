#include <png.h>

#include <csetjmp>
#include <cstring>

#include "pictures/encode.h"
#include "pictures/formats.h"

namespace {

constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);

struct Source {
    std::string_view left;
    std::string error{};
};

[[noreturn]] void on_error(png_structp png, png_const_charp message) {
    static_cast<Source*>(png_get_error_ptr(png))->error = message;
    png_longjmp(png, 1);
}
void on_warning(png_structp, png_const_charp) {}
void read_bytes(png_structp png, png_bytep to, std::size_t count) {
    std::string_view& left = static_cast<Source*>(png_get_io_ptr(png))->left;
    if (count > left.size()) png_error(png, "the file ends too early");
    std::memcpy(to, left.data(), count);
    left.remove_prefix(count);
}

Result<PictureSize> size(std::string_view bytes) {
    if (bytes.size() < 24 || bytes.substr(12, 4) != "IHDR") return fail("the file ends too early");
    const auto number = [&](std::size_t at) {
        const auto byte = [&](std::size_t i) { return std::uint32_t{static_cast<std::uint8_t>(bytes[at + i])}; };
        return byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3);
    };
    return PictureSize{number(16), number(20)};
}

// Everything that may be jumped over lives outside.
bool read_pixels(png_structp png, png_infop info, DecodedImage& image, std::vector<png_bytep>& rows) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_user_limits(png, longest_picture_side, longest_picture_side);
    png_set_chunk_malloc_max(png, 64 << 20);
    png_read_info(png, info);
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, 0xff, PNG_FILLER_AFTER);
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    image.width = png_get_image_width(png, info);
    image.height = png_get_image_height(png, info);
    image.rgba.resize(std::size_t{4} * image.width * image.height);
    rows.resize(image.height);
    for (std::size_t y = 0; y != rows.size(); ++y) rows[y] = image.rgba.data() + 4 * y * image.width;
    png_read_image(png, rows.data());
    png_read_end(png, nullptr);
    return true;
}

Result<DecodedImage> decode(std::string_view bytes) {
    Source source{bytes};
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &source, on_error, on_warning);
    if (!png) return fail("there is not enough memory");
    png_infop info = png_create_info_struct(png);
    png_set_read_fn(png, &source, read_bytes);
    DecodedImage image;
    std::vector<png_bytep> rows;
    const bool fine = read_pixels(png, info, image, rows);
    png_destroy_read_struct(&png, &info, nullptr);
    if (!fine) return fail(source.error);
    return image;
}

void write_bytes(png_structp png, png_bytep from, std::size_t count) {
    static_cast<std::string*>(png_get_io_ptr(png))->append(reinterpret_cast<const char*>(from), count);
}

bool write_pixels(png_structp png, png_infop info, const DecodedImage& image, double pixels_per_inch) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_IHDR(png, info, image.width, image.height, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_set_compression_level(png, 4);  // a third of the time of the usual 6, files a few hundredths larger
    if (pixels_per_inch > 0) {
        const auto per_metre = static_cast<png_uint_32>(pixels_per_inch / 0.0254 + 0.5);
        png_set_pHYs(png, info, per_metre, per_metre, PNG_RESOLUTION_METER);
    }
    png_write_info(png, info);
    for (std::size_t y = 0; y != image.height; ++y) png_write_row(png, image.rgba.data() + 4 * y * image.width);
    png_write_end(png, info);
    return true;
}

}  // namespace

const PictureFormat png_format{"image/png", [](std::string_view bytes) { return bytes.starts_with(signature); }, size,
                               decode};

Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch) {
    std::string bytes;
    Source problem{{}};
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, &problem, on_error, on_warning);
    if (!png) return fail("There is not enough memory for the picture.");
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(png, &bytes, write_bytes, nullptr);
    const bool fine = write_pixels(png, info, image, pixels_per_inch);
    png_destroy_write_struct(&png, &info);
    if (!fine) return fail("The picture could not be written: " + problem.error);
    return bytes;
}
