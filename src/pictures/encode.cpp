#include "pictures/encode.h"

#include <libdeflate.h>

#include <algorithm>
#include <climits>
#include <thread>
#include <vector>

#include "base/large_pages.h"
#include "base/memory.h"

namespace {

constexpr std::size_t pixel = 4;

std::string big_endian(std::uint32_t value) {
    return {static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
            static_cast<char>(value)};
}

void add_chunk(std::string& file, std::string_view type, std::string_view data) {
    file += big_endian(static_cast<std::uint32_t>(data.size()));
    const std::size_t start = file.size();
    file.append(type).append(data);
    file += big_endian(libdeflate_crc32(0, file.data() + start, file.size() - start));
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
[[gnu::optimize("O3")]] unsigned filter_row(const std::uint8_t* row, const std::uint8_t* above, std::size_t size,
                                            std::uint8_t* __restrict to, Guess guess) {
    for (std::size_t i = 0; i != pixel; ++i) to[i] = static_cast<std::uint8_t>(row[i] - guess(0, above[i], 0));
    for (std::size_t i = pixel; i != size; ++i)
        to[i] = static_cast<std::uint8_t>(row[i] - guess(row[i - pixel], above[i], above[i - pixel]));
    unsigned sum = 0;
    for (std::size_t i = 0; i != size; ++i) sum += to[i] < 128 ? to[i] : 256 - to[i];
    return sum;
}

// Puts a filter in front of each row: the one that leaves the smallest numbers.
void filter_rows(const DecodedImage& image, std::uint32_t first, std::uint32_t last, std::uint8_t* rows) {
    const std::size_t size = image.width * pixel;
    std::vector<std::uint8_t> nothing(size), best(size), tried(size);
    for (std::uint32_t y = first; y != last; ++y) {
        const std::uint8_t* row = image.rgba.data() + size * y;
        const std::uint8_t* above = y ? row - size : nothing.data();
        std::uint8_t* to = rows + (size + 1) * y;
        unsigned least = UINT_MAX;
        const auto attempt = [&](Filter filter, auto guess) {
            const unsigned sum = filter_row(row, above, size, tried.data(), guess);
            if (sum >= least) return;
            least = sum;
            *to = filter;
            std::swap(best, tried);
        };
        attempt(sub, [](Number left, Number, Number) { return left; });
        attempt(up, [](Number, Number above, Number) { return above; });
        attempt(average, [](Number left, Number above, Number) { return static_cast<Number>((left + above) >> 1); });
        attempt(paeth, paeth_guess);
        std::copy(best.begin(), best.end(), to + 1);
    }
}

std::vector<std::uint8_t> filtered(const DecodedImage& image) {
    constexpr std::size_t worth_a_thread = 1 << 20;  // bytes
    const std::size_t size = (image.width * pixel + 1) * image.height;
    std::vector<std::uint8_t> rows = large_vector<std::uint8_t>(size);
    const std::size_t most = std::clamp<std::size_t>(std::thread::hardware_concurrency(), 1, 8);
    const auto threads = static_cast<std::uint32_t>(std::clamp<std::size_t>(size / worth_a_thread, 1, most));
    std::vector<std::jthread> helpers;
    const auto part = [&](std::uint32_t i) {
        return static_cast<std::uint32_t>(std::uint64_t{image.height} * i / threads);
    };
    for (std::uint32_t i = 1; i < threads; ++i)
        helpers.emplace_back([&, i] { filter_rows(image, part(i), part(i + 1), rows.data()); });
    filter_rows(image, 0, part(1), rows.data());
    helpers.clear();  // waits
    return rows;
}

}  // namespace

Result<std::string> encode_png(const DecodedImage& image, double pixels_per_inch) {
    const auto rows = filtered(image);
    const std::size_t size = (image.width * pixel + 1) * image.height;
    libdeflate_compressor* compressor = libdeflate_alloc_compressor(1);
    std::string packed;
    make_room(packed, libdeflate_zlib_compress_bound(compressor, size));
    packed.resize_and_overwrite(libdeflate_zlib_compress_bound(compressor, size), [&](char* to, std::size_t room) {
        return libdeflate_zlib_compress(compressor, rows.data(), size, to, room);
    });
    libdeflate_free_compressor(compressor);

    std::string file;
    make_room(file, packed.size() + 100);
    file = "\x89PNG\r\n\x1a\n";
    add_chunk(file, "IHDR", big_endian(image.width) + big_endian(image.height) + std::string("\x08\x06\0\0\0", 5));
    if (pixels_per_inch > 0) {
        const std::string per_metre = big_endian(static_cast<std::uint32_t>(pixels_per_inch / 0.0254 + 0.5));
        add_chunk(file, "pHYs", per_metre + per_metre + '\1');
    }
    constexpr std::size_t most = 0x7fffffff;
    for (std::size_t at = 0; at < packed.size(); at += most)
        add_chunk(file, "IDAT", std::string_view(packed).substr(at, most));
    add_chunk(file, "IEND", {});
    return file;
}
