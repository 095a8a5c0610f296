#include "pictures/encode.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <span>
#include <vector>

#include "base/export_error.h"
#include "base/memory.h"
#include "base/parallel.h"
#include "pictures/bytes.h"

namespace {

constexpr std::size_t pixel = 4;

void add_chunk(std::string& file, std::string_view type, std::string_view data) {
    file += big_endian(static_cast<std::uint32_t>(data.size()));
    const std::size_t start = file.size();
    file.append(type).append(data);
    file += big_endian(libdeflate_crc32(0, file.data() + start, file.size() - start));
}

std::string png_start(std::uint32_t width, std::uint32_t height, std::size_t bits, char kind) {
    std::string file = "\x89PNG\r\n\x1a\n";
    const std::string rest{static_cast<char>(bits), kind, 0, 0, 0};
    add_chunk(file, "IHDR", big_endian(width) + big_endian(height) + rest);
    return file;
}

// What a filter leaves of a row: the difference from what the bytes to the left and above suggest.
enum Filter : std::uint8_t { sub = 1, up, average, paeth };

using Number = std::int16_t;  // eight of them are worked on at once

Number paeth_guess(Number left, Number above, Number corner) {
    const Number from_left = above - corner, from_above = left - corner, from_corner = from_left + from_above;
    const auto size = [](Number v) { return static_cast<Number>(v < 0 ? -v : v); };
    const Number nearer = size(from_above) <= size(from_corner) ? above : corner;
    return size(from_left) <= size(from_above) && size(from_left) <= size(from_corner) ? left : nearer;
}

template <class Guess>
[[gnu::optimize("O3")]] unsigned filter_row(
    const std::uint8_t* row, const std::uint8_t* above, std::size_t size, std::uint8_t* __restrict to, Guess guess) {
    for (std::size_t i = 0; i != pixel; ++i) to[i] = static_cast<std::uint8_t>(row[i] - guess(0, above[i], 0));
    for (std::size_t i = pixel; i != size; ++i)
        to[i] = static_cast<std::uint8_t>(row[i] - guess(row[i - pixel], above[i], above[i - pixel]));
    unsigned sum = 0;
    for (std::size_t i = 0; i != size; ++i) sum += to[i] < 128 ? to[i] : 256 - to[i];
    return sum;
}

// Puts a filter in front of each row: the one that leaves the smallest numbers. The first row makes no use of the one
// above it, which another strip has: it would have to be drawn again, exactly alike.
void filter_rows(const std::uint8_t* row, std::size_t size, std::uint32_t count, std::uint8_t* to) {
    std::vector<std::uint8_t> best(size), tried(size);
    const std::uint8_t* const first = row;
    for (; count; --count, row += size, to += size + 1) {
        unsigned least = UINT_MAX;
        const auto attempt = [&](Filter filter, auto guess) {
            if (least == 0) return;  // the row repeats the one above
            const unsigned sum = filter_row(row, row == first ? row : row - size, size, tried.data(), guess);
            if (sum >= least) return;
            least = sum;
            *to = filter;
            std::swap(best, tried);
        };
        if (row != first) attempt(up, [](Number, Number above, Number) { return above; });
        attempt(sub, [](Number left, Number, Number) { return left; });
        if (row != first) {
            attempt(
                average, [](Number left, Number above, Number) { return static_cast<Number>((left + above) >> 1); });
            attempt(paeth, paeth_guess);
        }
        std::copy(best.begin(), best.end(), to + 1);
    }
}

// Where strips of rows begin, and the last one ends. They get thinner, so that all threads end at about the same time.
std::vector<std::uint32_t> strip_starts(std::uint32_t height, std::size_t row) {
    constexpr std::size_t least = 1 << 17, most = 1 << 20;  // bytes
    constexpr std::uint32_t share = 24;
    std::vector<std::uint32_t> starts{0};
    while (starts.back() != height) {
        const std::uint32_t left = height - starts.back();
        const std::size_t rows = std::clamp(left / share * row, least, most) / row;
        starts.push_back(starts.back() + static_cast<std::uint32_t>(std::clamp<std::size_t>(rows, 1, left)));
    }
    return starts;
}

// Some rows, packed apart from all others.
struct Strip {
    std::string chunk;  // of the file
    std::uint32_t sum = 0;
    std::size_t size = 0;  // before packing
};

// Packs what is fed to it; the strips of a picture, one behind the other, are one stream.
class Packer {
public:
    // Filters leave long runs of the same number, which is all that this way of packing looks for.
    Packer() { usable_ = deflateInit2(&stream_, 1, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_RLE) == Z_OK; }
    ~Packer() { deflateEnd(&stream_); }
    Packer(const Packer&) = delete;

    bool pack(std::span<const std::uint8_t> bytes, bool is_last, std::string& to) {
        if (!usable_ || deflateReset(&stream_) != Z_OK) return false;
        stream_.next_in = const_cast<std::uint8_t*>(bytes.data());
        stream_.avail_in = static_cast<uInt>(bytes.size());
        const std::size_t before = to.size();
        to.resize(before + deflateBound(&stream_, bytes.size()) + 16);  // the end of a strip takes some bytes more
        stream_.next_out = reinterpret_cast<std::uint8_t*>(to.data()) + before;
        stream_.avail_out = static_cast<uInt>(to.size() - before);
        const int status = deflate(&stream_, is_last ? Z_FINISH : Z_SYNC_FLUSH);
        to.resize(to.size() - stream_.avail_out);
        return status == (is_last ? Z_STREAM_END : Z_OK) && stream_.avail_in == 0;
    }

private:
    z_stream stream_{};
    bool usable_;
};

}  // namespace

Result<std::string> encode_png(const PictureRows& picture, double pixels_per_inch) {
    if (picture.width == 0 || picture.height == 0) return fail(export_error::encoding(tr("the picture is empty")));
    const std::size_t row = picture.width * pixel;
    const std::vector<std::uint32_t> starts = strip_starts(picture.height, row);
    std::vector<Strip> strips(starts.size() - 1);
    std::atomic<bool> failed = false;
    in_parallel(strips.size(), [&](Turns& turns) {
        Packer packer;
        std::vector<std::uint8_t> pixels(starts[1] * row), filtered(starts[1] * (row + 1));
        for (std::size_t i; turns.take(i);) {
            const std::uint32_t first = starts[i], last = starts[i + 1];
            picture.draw(first, last, pixels.data());
            filter_rows(pixels.data(), row, last - first, filtered.data());
            Strip& strip = strips[i];
            strip.size = (last - first) * (row + 1);
            strip.sum = libdeflate_adler32(1, filtered.data(), strip.size);
            std::string packed;
            if (i == 0) packed = "\x78\x01";
            if (!packer.pack({filtered.data(), strip.size}, last == picture.height, packed)) failed = true;
            add_chunk(strip.chunk, "IDAT", packed);
        }
    });
    if (failed) return fail(export_error::encoding(tr("there is not enough memory")));

    std::string file;
    std::size_t size = 0;
    for (const Strip& strip : strips) size += strip.chunk.size();
    make_room(file, size + 200);
    file += png_start(picture.width, picture.height, 8, 6);
    if (pixels_per_inch > 0) {
        const std::string per_metre = big_endian(static_cast<std::uint32_t>(pixels_per_inch / 0.0254 + 0.5));
        add_chunk(file, "pHYs", per_metre + per_metre + '\1');
    }
    uLong sum = 1;
    for (Strip& strip : strips) {
        sum = adler32_combine(sum, strip.sum, static_cast<z_off_t>(strip.size));
        file += std::exchange(strip.chunk, {});
    }
    add_chunk(file, "IDAT", big_endian(static_cast<std::uint32_t>(sum)));
    add_chunk(file, "IEND", {});
    return file;
}

Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch) {
    const std::size_t row = image.width * pixel;
    const auto draw = [&](std::uint32_t first, std::uint32_t last, std::uint8_t* rgba) {
        std::copy(image.rgba.begin() + first * row, image.rgba.begin() + last * row, rgba);
    };
    return encode_png({image.width, image.height, draw}, pixels_per_inch);
}

Result<std::string> encode_png(const PaletteImage& image) {
    const std::size_t row = (image.width * image.bits + 7) / 8;
    std::string rows, packed, colors, alphas;
    rows.reserve(image.height * (row + 1));
    for (std::size_t y = 0; y != image.height; ++y) {
        rows += '\0';  // no filter
        rows += image.rows.substr(y * row, row);
    }
    for (const Rgba& color : image.colors) {
        colors.append(color.begin(), color.end() - 1);
        alphas += static_cast<char>(color[3]);
    }
    constexpr int level = 6;
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!packer) return fail(export_error::encoding(tr("there is not enough memory")));
    packed.resize(libdeflate_zlib_compress_bound(packer.get(), rows.size()));
    packed.resize(libdeflate_zlib_compress(packer.get(), rows.data(), rows.size(), packed.data(), packed.size()));

    std::string file = png_start(image.width, image.height, image.bits, 3);
    add_chunk(file, "PLTE", colors);
    add_chunk(file, "tRNS", alphas);
    add_chunk(file, "IDAT", packed);
    add_chunk(file, "IEND", {});
    return file;
}
