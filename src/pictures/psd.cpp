// Photoshop documents, small and large. Behind their layers they keep a flattened picture: that one is read.
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

#include "pictures/bytes.h"
#include "pictures/formats.h"
#include "pictures/light.h"

namespace {

enum Mode : std::uint32_t { gray = 1, rgb = 3, cmyk = 4, duotone = 8, lab = 9 };
enum Compression : std::uint32_t { raw, runs, zip, zip_of_differences };

struct Document {
    bool large = false;
    std::uint32_t channels = 0, width = 0, height = 0, depth = 0, mode = 0;
    BigEndian from;
    std::size_t at = 26;

    std::uint32_t colours() const { return mode == gray || mode == duotone ? 1 : mode == cmyk ? 4 : 3; }
    std::size_t row_size() const { return std::size_t{width} * (depth / 8); }
    std::uint64_t length(bool wide) {
        at += wide ? 8 : 4;
        return wide ? std::uint64_t{from.u32(at - 8)} << 32 | from.u32(at - 4) : from.u32(at - 4);
    }
    // A part of the file behind its length; `at` moves behind it.
    Result<std::string_view> section(bool wide) {
        const std::uint64_t size = length(wide);
        if (at > from.bytes.size() || size > from.bytes.size() - at) return fail("the file ends early");
        at += size;
        return from.bytes.substr(at - size, size);
    }
};

Result<Document> read_header(std::string_view bytes) {
    const BigEndian from{bytes};
    const std::uint32_t version = from.u16(4);
    if (version != 1 && version != 2) return fail("unknown PSD version");
    const Document made{.large = version == 2,
                        .channels = from.u16(12),
                        .width = from.u32(18),
                        .height = from.u32(14),
                        .depth = from.u16(22),
                        .mode = from.u16(24),
                        .from = from};
    const std::uint32_t longest = made.large ? 300000 : 30000;
    if (std::min(made.width, made.height) < 1 || std::max(made.width, made.height) > longest)
        return fail("impossible canvas size");
    if (made.channels < 1 || made.channels > 56) return fail("impossible channel count");
    constexpr std::uint32_t modes[] = {gray, rgb, cmyk, duotone, lab}, depths[] = {8, 16, 32};
    if (!std::ranges::count(modes, made.mode) || !std::ranges::count(depths, made.depth))
        return fail("this kind of image is not supported");
    return made;
}

// Without layers, or with a count below zero, the first channel behind the colours is how much of them is seen.
bool has_transparency(const Document& document, std::string_view layers) {
    if (document.channels <= document.colours()) return false;
    Document inside = document;
    inside.from = {layers}, inside.at = 0;
    const auto count = [](std::string_view records) { return static_cast<std::int16_t>(BigEndian{records}.u16(0)); };
    const auto records = inside.section(document.large);
    if (!records) return true;
    if (const int layer_count = count(*records)) return layer_count < 0;
    if (!inside.section(false)) return true;
    // Deep colours keep their layers elsewhere.
    const std::string_view wanted = document.depth == 32 ? "Lr32" : "Lr16";
    constexpr std::string_view long_blocks[] = {"LMsk", "Lr16", "Lr32", "Layr", "Mt16", "Mt32", "Mtrn",
                                                "Alph", "FMsk", "lnk2", "FEid", "FXid", "PxSD"};
    while (inside.at + 12 <= layers.size()) {
        const std::string_view start = layers.substr(inside.at, 4), key = layers.substr(inside.at + 4, 4);
        if (start != "8BIM" && start != "8B64") break;
        inside.at += 8;
        const auto block = inside.section(document.large && std::ranges::count(long_blocks, key));
        if (!block) break;
        if (key == wanted) return count(*block) <= 0;
        while (inside.at < layers.size() && layers[inside.at] == 0) ++inside.at;
    }
    return true;
}

// All rows of the first channel, then all of the second.
class Rows {
public:
    Rows(const Document& document, std::string_view section) : document_(document), section_{section} {
        compression_ = section_.u16(0);
        next_ = 2;
        if (compression_ == runs) {
            next_ += std::size_t{document.channels} * document.height * count_size();
        } else if (compression_ != raw) {
            inflating_ = inflateInit(&stream_) == Z_OK;
            stream_.next_in = const_cast<Bytef*>(reinterpret_cast<const Bytef*>(section.data() + 2));
            stream_.avail_in = static_cast<uInt>(std::min<std::size_t>(section.size() - 2, UINT32_MAX));
        }
    }
    ~Rows() {
        if (inflating_) inflateEnd(&stream_);
    }
    Rows(const Rows&) = delete;

    Result<void> next(std::span<std::uint8_t> row) {
        switch (compression_) {
            case raw: return copy(row);
            case runs: return unpack(row);
            case zip: return inflate_row(row);
            case zip_of_differences:
                if (auto fine = inflate_row(row); !fine) return fine;
                add_differences(row);
                return {};
            default: return fail("unknown channel compression");
        }
    }

private:
    std::size_t count_size() const { return document_.large ? 4 : 2; }

    Result<void> copy(std::span<std::uint8_t> row) {
        if (next_ > section_.bytes.size() || section_.bytes.size() - next_ < row.size())
            return fail("short raw channel");
        std::ranges::copy(section_.bytes.substr(next_, row.size()), row.begin());
        next_ += row.size();
        return {};
    }

    Result<void> unpack(std::span<std::uint8_t> row) {
        const std::size_t at = 2 + index_++ * count_size();
        const std::size_t count = document_.large ? section_.u32(at) : section_.u16(at);
        if (next_ > section_.bytes.size() || section_.bytes.size() - next_ < count) return fail("short RLE data");
        std::string_view left = section_.bytes.substr(next_, count);
        next_ += count;
        while (!row.empty()) {
            if (left.empty()) return fail("short RLE row");
            const int head = static_cast<std::int8_t>(left[0]);
            left.remove_prefix(1);
            if (head == -128) continue;
            const std::size_t length = head < 0 ? 1 - head : head + 1, taken = head < 0 ? 1 : length;
            if (left.size() < taken) return fail(head < 0 ? "short RLE run" : "short RLE literal");
            if (length > row.size()) return fail("RLE row too long");
            if (head < 0)
                std::fill_n(row.begin(), length, static_cast<std::uint8_t>(left[0]));
            else
                std::copy_n(left.begin(), length, row.begin());
            left.remove_prefix(taken);
            row = row.subspan(length);
        }
        return {};
    }

    Result<void> inflate_row(std::span<std::uint8_t> row) {
        stream_.next_out = row.data();
        stream_.avail_out = static_cast<uInt>(row.size());
        while (inflating_ && stream_.avail_out)
            if (const int done = inflate(&stream_, Z_NO_FLUSH);
                done != Z_OK && !(done == Z_STREAM_END && !stream_.avail_out))
                return fail("broken zip channel data");
        if (!inflating_) return fail("broken zip channel data");
        return {};
    }

    void add_differences(std::span<std::uint8_t> row) {
        if (document_.depth == 16) {
            for (std::size_t i = 2; i + 1 < row.size(); i += 2) {
                const int sum = (row[i - 2] << 8 | row[i - 1]) + (row[i] << 8 | row[i + 1]);
                row[i] = static_cast<std::uint8_t>(sum >> 8), row[i + 1] = static_cast<std::uint8_t>(sum);
            }
            return;
        }
        for (std::size_t i = 1; i < row.size(); ++i) row[i] = static_cast<std::uint8_t>(row[i] + row[i - 1]);
        if (document_.depth != 32) return;
        // First the highest bytes of all samples, then the next.
        mixed_.assign(row.begin(), row.end());
        for (std::size_t i = 0; i != row.size(); ++i) row[i] = mixed_[i % 4 * document_.width + i / 4];
    }

    const Document& document_;
    BigEndian section_;
    std::uint32_t compression_ = 0;
    std::size_t next_ = 0, index_ = 0;
    std::vector<std::uint8_t> mixed_;
    z_stream stream_{};
    bool inflating_ = false;
};

std::uint8_t sample(const Document& document, const std::uint8_t* row, std::size_t x, bool is_light) {
    if (document.depth == 8) return row[x];
    if (document.depth == 16) return static_cast<std::uint8_t>(((row[2 * x] << 8 | row[2 * x + 1]) + 128) / 257);
    const std::uint8_t* at = row + 4 * x;
    const float value = std::bit_cast<float>(std::uint32_t{at[0]} << 24 | at[1] << 16 | at[2] << 8 | at[3]);
    if (is_light) return std::isfinite(value) ? screen_byte(value) : 0;
    return std::isfinite(value) ? static_cast<std::uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f) : 0;
}

void lab_to_screen(std::uint8_t* pixel) {
    const float y = (pixel[0] / 2.55f + 16) / 116, x = y + (pixel[1] - 128) / 500.0f, z = y - (pixel[2] - 128) / 200.0f;
    const auto linear = [](float t) { return t > 6 / 29.0f ? t * t * t : (t - 16 / 116.0f) * 108 / 841; };
    // The white of paper is warmer than that of screens.
    const float X = 0.9642f * linear(x), Y = linear(y), Z = 0.8249f * linear(z);
    pixel[0] = screen_byte(3.1339f * X - 1.6169f * Y - 0.4906f * Z);
    pixel[1] = screen_byte(-0.9788f * X + 1.9161f * Y + 0.0335f * Z);
    pixel[2] = screen_byte(0.0719f * X - 0.2290f * Y + 1.4052f * Z);
}

Result<PictureSize> size(std::string_view bytes) {
    const auto document = read_header(bytes);
    if (!document) return fail(document.error());
    return PictureSize{document->width, document->height};
}

Result<DecodedImage> decode(std::string_view bytes) {
    auto document = read_header(bytes);
    if (!document) return fail(document.error());
    for (int skipped = 0; skipped != 2; ++skipped)  // a table of colours; what describes the picture
        if (auto section = document->section(false); !section) return fail(section.error());
    const auto layers = document->section(document->large);
    if (!layers) return fail(layers.error());
    const std::uint32_t colours = document->colours();
    if (document->channels < colours) return fail("the merged image lacks colour channels");
    if (bytes.size() - document->at < 2) return fail("the merged image is missing");

    const std::size_t pixels = std::size_t{document->width} * document->height;
    DecodedImage image{document->width, document->height, std::vector<std::uint8_t>(4 * pixels, 255)};
    const bool transparent = has_transparency(*document, *layers);
    std::vector<std::uint8_t> opacity(transparent && document->mode == cmyk ? pixels : 0);
    std::vector<std::uint8_t> row(document->row_size());
    Rows rows(*document, bytes.substr(document->at));
    for (std::uint32_t channel = 0; channel != colours + transparent; ++channel)
        for (std::uint32_t y = 0; y != document->height; ++y) {
            if (auto fine = rows.next(row); !fine) return fail(fine.error());
            const std::size_t start = std::size_t{document->width} * y;
            const bool is_opacity = channel == colours, is_light = !is_opacity && document->mode != lab;
            std::uint8_t* to = is_opacity && !opacity.empty()
                                   ? opacity.data() + start
                                   : image.rgba.data() + 4 * start + (is_opacity ? 3 : channel);
            const std::size_t step = is_opacity && !opacity.empty() ? 1 : 4;
            for (std::uint32_t x = 0; x != document->width; ++x)
                to[step * x] = sample(*document, row.data(), x, is_light);
        }
    for (std::size_t i = 0; i != pixels; ++i) {
        std::uint8_t* pixel = image.rgba.data() + 4 * i;
        if (colours == 1) {
            pixel[1] = pixel[2] = pixel[0];
        } else if (document->mode == lab) {
            lab_to_screen(pixel);
        } else if (document->mode == cmyk) {  // 255 is no ink
            for (int c = 0; c != 3; ++c) pixel[c] = static_cast<std::uint8_t>(pixel[c] * pixel[3] / 255);
            pixel[3] = opacity.empty() ? 255 : opacity[i];
        }
    }
    return image;
}

}  // namespace

const PictureFormat psd_format{"image/vnd.adobe.photoshop", 1 << 10,
                               [](std::string_view bytes) { return bytes.starts_with("8BPS"); }, size, decode};
