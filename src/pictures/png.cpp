#include <png.h>

#include <csetjmp>
#include <cstring>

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

}  // namespace

const PictureFormat png_format{"image/png", 8 * 1032,
                               [](std::string_view bytes) { return bytes.starts_with(signature); }, size, decode};
