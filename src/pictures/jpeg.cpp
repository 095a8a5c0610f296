// clang-format off
#include <cstdio>  // jpeglib.h needs it
#include <jpeglib.h>
#include <jerror.h>
// clang-format on

#include <algorithm>
#include <csetjmp>
#include <optional>

#include "base/export_error.h"
#include "pictures/encode.h"
#include "pictures/exif.h"
#include "pictures/formats.h"
#include "pictures/halved_rows.h"

namespace {

// Holds the state of one decompression, for one picture. The library reports errors by error_exit,
// which must not return: it writes the text to message and jumps to jump. So each function that
// calls the library first sets jump in its own frame and returns false when it is jumped to;
// callers then pass message on.
struct Decoder {
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    std::jmp_buf jump{};
    char message[JMSG_LENGTH_MAX] = {};
    bool has_ended = false, is_cut = false;

    Decoder() {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit = [](j_common_ptr common) {
            auto* decoder = static_cast<Decoder*>(common->client_data);
            common->err->format_message(common, decoder->message);
            std::longjmp(decoder->jump, 1);
        };
        errors.emit_message = [](j_common_ptr common, int) {
            auto* decoder = static_cast<Decoder*>(common->client_data);
            // Some files lack their last mark alone.
            decoder->has_ended |= common->err->msg_code == JWRN_JPEG_EOF;
            // The library first warns that the input has ended, then, if pixels were still due,
            // that it ran into a marker within the data. Both together mean that part of the
            // picture is lost; the first alone does not.
            decoder->is_cut |= decoder->has_ended && common->err->msg_code == JWRN_HIT_MARKER;
        };
        // This clears the struct except for err and client_data, and creates mem. The memory limit
        // and the progress monitor must therefore be set after it.
        jpeg_create_decompress(&info);
        info.mem->max_memory_to_use = 512 << 20;
        // Pictures that refine themselves thousands of times keep a computer busy for minutes.
        progress.progress_monitor = [](j_common_ptr common) {
            if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number <= 100) return;
            auto* decoder = static_cast<Decoder*>(common->client_data);
            // No library error is behind this one, so the message is written by hand before the
            // jump.
            std::snprintf(decoder->message, sizeof decoder->message, "too many scans");
            std::longjmp(decoder->jump, 1);
        };
        info.progress = &progress;
    }
    ~Decoder() { jpeg_destroy_decompress(&info); }
    Decoder(const Decoder&) = delete;
};

// Must come before read_pixels or read_rows. The library reads straight from bytes, which must
// stay alive until decoding ends.
bool read_header(Decoder& decoder, std::string_view bytes) {
    if (setjmp(decoder.jump)) return false;
    jpeg_mem_src(&decoder.info, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    jpeg_read_header(&decoder.info, TRUE);
    return true;
}

// Everything that may be jumped over lives outside.
bool read_pixels(Decoder& decoder, Samples wanted, RasterImage& image, std::vector<std::uint8_t>& row) {
    // Set anew, as the frame of read_header is gone and must not be jumped to.
    if (setjmp(decoder.jump)) return false;
    jpeg_decompress_struct& info = decoder.info;
    const bool cmyk = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
    // Outside rgba8, gray stays one channel and the rest becomes RGB. Inks are kept when the
    // stored samples are wanted, and become RGBA in all other cases.
    const bool own = wanted != Samples::rgba8, inks = cmyk && wanted == Samples::stored;
    const bool gray = info.jpeg_color_space == JCS_GRAYSCALE && own;
    info.out_color_space = own ? JCS_RGB : JCS_EXT_RGBA;
    // The library turns YCCK into CMYK but neither into RGB, so the loop below does that.
    if (cmyk) info.out_color_space = JCS_CMYK;
    if (gray) info.out_color_space = JCS_GRAYSCALE;
    PixelModel model = PixelModel::rgb;
    if (inks) model = PixelModel::cmyk;
    if (gray) model = PixelModel::gray;
    // Works out the size with scale_denom applied, so that the image is allocated as small as it
    // will be decoded.
    jpeg_calc_output_dimensions(&info);
    const bool has_alpha = !own || (cmyk && !inks);
    image = picture_of(info.output_width, info.output_height, SampleKind::u8, model, has_alpha).image;
    jpeg_start_decompress(&info);
    row.resize(std::size_t{4} * info.output_width);
    while (info.output_scanline < info.output_height) {
        std::uint8_t* const to =
            image.samples.bytes.data() + std::size_t(image.channels()) * info.output_width * info.output_scanline;
        // Inks to be converted pass through row; everything else is decoded right into its place
        // in the image.
        JSAMPROW target = cmyk && !inks ? row.data() : to;
        jpeg_read_scanlines(&info, &target, 1);
        if (!cmyk || inks) continue;
        // Programs that write such files store their inks inverted.
        const bool inverted = info.saw_Adobe_marker;
        for (std::size_t x = 0; x != info.output_width; ++x) {
            const std::uint8_t* ink = row.data() + 4 * x;
            const auto light = [&](int channel) { return inverted ? ink[channel] : 255 - ink[channel]; };
            // Color and black both dim the light: 200 with black light 255 stays 200, with 128 it
            // becomes 200 * 128 / 255 = 100.
            for (int channel = 0; channel != 3; ++channel)
                to[4 * x + channel] = static_cast<std::uint8_t>(light(channel) * light(3) / 255);
            to[4 * x + 3] = 255;
        }
    }
    jpeg_finish_decompress(&info);
    // Taken last, since the warnings that set it come up while rows are read.
    image.is_cut = decoder.is_cut;
    return true;
}

Result<PictureSize> size(std::string_view bytes) {
    Decoder decoder;
    if (!read_header(decoder, bytes)) return fail(decoder.message);
    return PictureSize{decoder.info.image_width, decoder.info.image_height};
}

Result<PictureFile> decode(std::string_view bytes, Samples wanted) {
    Decoder decoder;
    if (!read_header(decoder, bytes)) return fail(decoder.message);
    PictureFile file;
    if (wanted == Samples::own) file.about = jpeg_metadata(bytes);
    std::vector<std::uint8_t> row;
    if (!read_pixels(decoder, wanted, file.image, row)) return fail(decoder.message);
    return file;
}

// Cameras often keep half as many colors in a row as pixels, but all rows. The library keeps only half of these in
// smaller pictures, and thin lines would turn pale.
bool has_narrow_colors(const jpeg_decompress_struct& info) {
    // Compares width to height ratios of the sampling factors without dividing. Light 2x1 and
    // color 1x1 give 2 against 1: narrow. Light 2x2 and color 1x1 give 2 against 2: not narrow.
    // The color component is looked at after the color space has shown that there are three.
    const jpeg_component_info *light = info.comp_info, *color = light + 1;
    return info.jpeg_color_space == JCS_YCbCr &&
           light->h_samp_factor * color->v_samp_factor != light->v_samp_factor * color->h_samp_factor;
}

// Keeps light and colors apart, as they are stored. A white pixel that shares its colors with a red one would be cut
// off at full red, and darken the smaller picture.
bool read_rows(Decoder& decoder, int halvings, std::optional<HalvedRows>& halved, std::vector<std::uint8_t>& row) {
    if (setjmp(decoder.jump)) return false;
    jpeg_decompress_struct& info = decoder.info;
    info.out_color_space = JCS_YCbCr;
    info.do_fancy_upsampling = FALSE;  // it mixes neighbors
    jpeg_start_decompress(&info);
    halved.emplace(info.output_width, info.output_height, halvings);
    // One buffer serves for both: 4 bytes a pixel for the row that HalvedRows takes, then 3 a
    // pixel for the scanline as decoded. It must have its full size before stored points into it.
    row.resize(std::size_t{7} * info.output_width);
    JSAMPROW stored = row.data() + std::size_t{4} * info.output_width;
    while (info.output_scanline < info.output_height) {
        jpeg_read_scanlines(&info, &stored, 1);
        for (std::size_t x = 0; x != info.output_width; ++x) {
            std::copy_n(stored + 3 * x, 3, row.data() + 4 * x);
            // The same alpha everywhere makes the weighted mean a plain one.
            row[4 * x + 3] = 255;
        }
        halved->add(row.data());
    }
    jpeg_finish_decompress(&info);
    return true;
}

// Converts YCbCr to RGB in place, with the factors of JFIF and alpha left as it is. Pure red is
// stored as about 76, 85, 255: red is 76 + 1.402 * 127 = 254, while green and blue come out at 0.
void show_as_rgb(std::vector<std::uint8_t>& pixels) {
    const auto byte = [](double value) { return static_cast<std::uint8_t>(std::clamp(value, 0.0, 255.0) + 0.5); };
    for (std::size_t i = 0; i != pixels.size(); i += 4) {
        const double light = pixels[i], blue = pixels[i + 1] - 128.0, red = pixels[i + 2] - 128.0;
        pixels[i] = byte(light + 1.402 * red);
        pixels[i + 1] = byte(light - 0.344136 * blue - 0.714136 * red);
        pixels[i + 2] = byte(light + 1.772 * blue);
    }
}

// Shares the halvings between the library, which does up to three while decoding, and HalvedRows.
// Both round up, so the split does not change the size: 50 becomes 25, then 13, as a quarter
// would.
Result<DecodedImage> decode_halved(std::string_view bytes, int times) {
    Decoder decoder;
    if (!read_header(decoder, bytes)) return fail(decoder.message);
    const bool is_narrow = has_narrow_colors(decoder.info);
    // With narrow colors one halving is always left for HalvedRows: of 2, the library does 1.
    // Otherwise it does both; of 6 it does 3.
    const int at_once = std::min(is_narrow ? times - 1 : times, 3);
    // Must follow read_header, which sets the scale to full size, and precede the start of
    // decoding.
    decoder.info.scale_denom = 1u << at_once;
    std::vector<std::uint8_t> row;
    if (is_narrow) {
        std::optional<HalvedRows> rows;
        if (!read_rows(decoder, times - at_once, rows, row)) return fail(decoder.message);
        DecodedImage image = rows->take();
        // Conversion waits until the means are taken, so clipping happens once, on the mean.
        show_as_rgb(image.rgba);
        image.is_cut = decoder.is_cut;
        return image;
    }
    PictureFile file;
    if (!read_pixels(decoder, Samples::rgba8, file.image, row)) return fail(decoder.message);
    return halved(rgba8_image(std::move(file)), times - at_once);
}

// The counterpart of Decoder, with the same rule for jump. The library allocates bytes with malloc
// as the output grows; the destructor frees them, also after an error.
struct Encoder {
    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    std::jmp_buf jump{};
    char message[JMSG_LENGTH_MAX] = {};
    unsigned char* bytes = nullptr;
    unsigned long size = 0;

    Encoder() {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit = [](j_common_ptr common) {
            auto* encoder = static_cast<Encoder*>(common->client_data);
            common->err->format_message(common, encoder->message);
            std::longjmp(encoder->jump, 1);
        };
        errors.output_message = [](j_common_ptr) {};
        jpeg_create_compress(&info);
    }
    ~Encoder() {
        jpeg_destroy_compress(&info);
        std::free(bytes);
    }
    Encoder(const Encoder&) = delete;
};

// The order counts: the defaults depend on the color space of the input, and they set the sampling
// factors, so these are changed afterwards. The fourth byte of each pixel is ignored, so alpha is
// lost.
bool write_pixels(Encoder& encoder, const DecodedImage& image, int quality) {
    if (setjmp(encoder.jump)) return false;
    jpeg_compress_struct& info = encoder.info;
    jpeg_mem_dest(&info, &encoder.bytes, &encoder.size);
    info.image_width = image.width;
    info.image_height = image.height;
    info.input_components = 4;
    info.in_color_space = JCS_EXT_RGBX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    info.JFIF_minor_version = 2;
    // Full color for each pixel: drawings have sharp edges.
    for (int i = 0; i != info.num_components; ++i)
        info.comp_info[i].h_samp_factor = info.comp_info[i].v_samp_factor = 1;
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        // The library asks for a pointer to mutable data but just reads the row.
        JSAMPROW row = const_cast<JSAMPROW>(image.rgba.data() + std::size_t{4} * image.width * info.next_scanline);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}

}  // namespace

Result<std::string> encode_jpeg(const DecodedImage& image, int quality) {
    Encoder encoder;
    if (!write_pixels(encoder, image, std::clamp(quality, 1, 100)))
        return fail(export_error::encoding(encoder.message));
    // bytes and size are final once the compression has finished; the copy is made before the
    // encoder frees them.
    return std::string(reinterpret_cast<const char*>(encoder.bytes), encoder.size);
}

static std::string profile(std::string_view bytes) { return jpeg_metadata(bytes).icc; }

const PictureFormat jpeg_format{
    8 * 64, [](std::string_view bytes) { return bytes.starts_with("\xff\xd8\xff"); }, size, decode, decode_halved,
    profile};
