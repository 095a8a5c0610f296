// Radiance pictures: three bytes of color with an exponent in common.
#include <charconv>

#include "pictures/formats.h"
#include "pictures/light.h"

namespace {

struct Header {
    PictureSize size;
    std::string_view pixels;
};

// Skips the lines of text up to the first empty one and reads the size from the line after it. For
// "-Y 1 +X 8" the height is 1 and the width 8; pixels start right behind that line. Other orders
// of rows and columns are refused.
Result<Header> read_header(std::string_view bytes) {
    const std::size_t end = bytes.find("\n\n");
    if (end == std::string_view::npos) return fail("the file ends too early");
    std::string_view line = bytes.substr(end + 2);
    const std::size_t length = line.find('\n');
    if (length == std::string_view::npos || !line.starts_with("-Y ")) return fail("its rows lie in an unusual order");
    Header header{{}, line.substr(length + 1)};
    line = line.substr(3, length - 3);
    const char* at = std::from_chars(line.data(), line.data() + line.size(), header.size.height).ptr;
    const std::string_view rest(at, line.data() + line.size());
    if (!rest.starts_with(" +X ")) return fail("its rows lie in an unusual order");
    std::from_chars(at + 4, line.data() + line.size(), header.size.width);
    return header;
}

Result<PictureSize> size(std::string_view bytes) {
    const auto header = read_header(bytes);
    if (!header) return fail(header.error());
    return header->size;
}

// Samples::own keeps the light as floats in three channels; otherwise it becomes bytes for the
// screen with an opaque alpha. That is why at moves by three or by four for each pixel.
Result<PictureFile> decode(std::string_view bytes, Samples wanted) {
    const auto header = read_header(bytes);
    if (!header) return fail(header.error());
    const auto [width, height] = header->size;
    const bool own = wanted == Samples::own;
    PictureFile file = picture_of(width, height, own ? SampleKind::f32 : SampleKind::u8, PixelModel::rgb, !own);
    SampleBuffer& samples = file.image.samples;
    std::size_t at = 0;
    std::string_view left = header->pixels;
    // Past the end this yields 0, so a row that breaks off is filled up with zeros, while a row or
    // run that has yet to begin is an error.
    const auto next = [&] {
        if (left.empty()) return 0;
        const int byte = static_cast<std::uint8_t>(left[0]);
        left.remove_prefix(1);
        return byte;
    };
    std::vector<std::uint8_t> row(std::size_t{4} * width);
    for (std::uint32_t y = 0; y != height; ++y) {
        if (left.empty()) return fail("the file ends too early");
        const auto byte = [&](int i) { return static_cast<std::uint8_t>(left[i]); };
        // A packed row opens with 2, 2 and the width in two bytes, high one first: 2, 2, 0, 8 for
        // 8 pixels. Any other start means four plain bytes a pixel.
        const bool packed = left.size() > 4 && byte(0) == 2 && byte(1) == 2 &&
                            byte(2) << 8 == static_cast<int>(width & 0xff00) && byte(3) == (width & 0xff);
        if (!packed) {
            for (std::uint8_t& value : row) value = static_cast<std::uint8_t>(next());
        } else {  // one channel after the other, in runs
            left.remove_prefix(4);
            for (int channel = 0; channel != 4; ++channel)
                for (std::uint32_t x = 0; x < width;) {
                    if (left.empty()) return fail("the file ends too early");
                    int count = next();
                    // 136 means the next byte 8 times; 5 means that 5 separate bytes follow.
                    const bool run = count > 128;
                    if (run) count -= 128;
                    const int value = run ? next() : 0;
                    // A count of 0 would never move x on, and the loop would not end as long as
                    // zeros follow.
                    if (count == 0) return fail("the file is damaged");
                    // The test of x keeps a run that is too long from writing past the row.
                    for (; count && x < width; --count, ++x)
                        row[4 * x + channel] = static_cast<std::uint8_t>(run ? value : next());
                }
        }
        for (std::uint32_t x = 0; x != width; ++x) {
            const std::uint8_t* pixel = row.data() + 4 * x;
            // The exponent is biased by 128, and 8 more make the color byte a fraction of 256:
            // byte 128 with exponent 129 gives 128 * 2^-7 = 1, which is white.
            const float scale = std::ldexp(1.0f, pixel[3] - 136);
            for (int channel = 0; channel != 3; ++channel, ++at) {
                const float light = static_cast<float>(pixel[channel]) * scale;
                if (own)
                    samples.set(at, light);
                else
                    samples.bytes[at] = screen_byte(light);
            }
            if (!own) samples.bytes[at++] = 255;
        }
    }
    return file;
}

}  // namespace

const PictureFormat hdr_format{
    64, [](std::string_view bytes) { return bytes.starts_with("#?RADIANCE\n") || bytes.starts_with("#?RGBE\n"); }, size,
    decode};
