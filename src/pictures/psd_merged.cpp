// The picture at the end of Photoshop documents: all rows of the first channel, then all of the second.
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

#include "pictures/bytes.h"
#include "pictures/psd.h"

namespace {

using raster_error::damaged;

constexpr std::uint64_t most_unpacked_from_a_byte = 1100;

enum Compression : std::uint32_t { raw, runs, zip, zip_of_differences };

class Rows {
public:
    Rows(const PsdHeader& header, std::string_view section) : header_(header), section_{section} {
        compression_ = section_.u16(0);
        next_ = 2;
        if (compression_ == runs) next_ += std::size_t{header.channels} * header.height * count_size();
        next_ = std::min(next_, section.size());
        if (compression_ != zip && compression_ != zip_of_differences) return;
        inflating_ = inflateInit(&stream_) == Z_OK;
        stream_.next_in = const_cast<Bytef*>(reinterpret_cast<const Bytef*>(section.data() + 2));
        stream_.avail_in = static_cast<uInt>(std::min<std::size_t>(section.size() - 2, UINT32_MAX));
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
            default: return fail(damaged("unknown channel compression"));
        }
    }

private:
    std::size_t count_size() const { return header_.large ? 4 : 2; }
    std::size_t left() const { return section_.bytes.size() - next_; }

    Result<void> copy(std::span<std::uint8_t> row) {
        if (left() < row.size()) return fail(damaged("short raw channel"));
        std::ranges::copy(section_.bytes.substr(next_, row.size()), row.begin());
        next_ += row.size();
        return {};
    }

    Result<void> unpack(std::span<std::uint8_t> row) {
        const std::size_t at = 2 + index_++ * count_size();
        if (at + count_size() > section_.bytes.size()) return fail(damaged("short RLE table"));
        const std::size_t count = header_.large ? section_.u32(at) : section_.u16(at);
        if (left() < count) return fail(damaged("short RLE data"));
        std::string_view packed = section_.bytes.substr(next_, count);
        next_ += count;
        while (!row.empty()) {
            if (packed.empty()) return fail(damaged("short RLE row"));
            const int head = static_cast<std::int8_t>(packed[0]);
            packed.remove_prefix(1);
            if (head == -128) continue;
            const std::size_t length = head < 0 ? 1 - head : head + 1, taken = head < 0 ? 1 : length;
            if (packed.size() < taken) return fail(damaged(head < 0 ? "short RLE run" : "short RLE literal"));
            if (length > row.size()) return fail(damaged("RLE row too long"));
            if (head < 0)
                std::fill_n(row.begin(), length, static_cast<std::uint8_t>(packed[0]));
            else
                std::copy_n(packed.begin(), length, row.begin());
            packed.remove_prefix(taken);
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
                return fail(damaged("broken zip channel data"));
        if (!inflating_) return fail(damaged("broken zip channel data"));
        return {};
    }

    void add_differences(std::span<std::uint8_t> row) {
        if (header_.depth == 16) {
            for (std::size_t i = 2; i + 1 < row.size(); i += 2) {
                const int sum = (row[i - 2] << 8 | row[i - 1]) + (row[i] << 8 | row[i + 1]);
                row[i] = static_cast<std::uint8_t>(sum >> 8);
                row[i + 1] = static_cast<std::uint8_t>(sum);
            }
            return;
        }
        for (std::size_t i = 1; i < row.size(); ++i) row[i] = static_cast<std::uint8_t>(row[i] + row[i - 1]);
        if (header_.depth != 32) return;
        // First the highest bytes of all samples, then the next.
        mixed_.assign(row.begin(), row.end());
        for (std::size_t i = 0; i != row.size(); ++i) row[i] = mixed_[i % 4 * header_.width + i / 4];
    }

    const PsdHeader& header_;
    BigEndian section_;
    std::uint32_t compression_ = 0;
    std::size_t next_ = 0, index_ = 0;
    std::vector<std::uint8_t> mixed_;
    z_stream stream_{};
    bool inflating_ = false;
};

// Samples have their highest byte first in the file.
void put_sample(const std::uint8_t* from, std::uint8_t* to, std::size_t size) {
    if constexpr (std::endian::native == std::endian::little)
        std::reverse_copy(from, from + size, to);
    else
        std::copy_n(from, size, to);
    const bool is_number = size != 4 || (from[0] & 0x7f) != 0x7f || !(from[1] & 0x80);
    if (!is_number) std::fill_n(to, size, 0);
}

}  // namespace

Result<RasterImage> read_psd_merged_image(
    const PsdHeader& header, const PsdLayers& layers, std::string_view section, std::uint64_t most_bytes) {
    const std::uint32_t colors = static_cast<std::uint32_t>(color_channels(header.model()));
    if (header.channels < colors) return fail(damaged("the merged image lacks colour channels"));
    RasterImage image{.width = header.width, .height = header.height, .model = header.model()};
    image.has_alpha = header.channels > colors && (layers.merged_alpha || layers.count == 0);
    const std::size_t channels = colors + image.has_alpha;
    SampleKind kind = SampleKind::f32;
    if (header.depth == 8) kind = SampleKind::u8;
    if (header.depth == 16) kind = SampleKind::u16;
    const std::uint64_t count = std::uint64_t{header.width} * header.height * channels;
    if (section.size() < 2) return fail(damaged("the merged image is missing"));
    if (count * size_of(kind) / most_unpacked_from_a_byte > section.size()) return fail(damaged("short merged image"));
    auto samples = SampleBuffer::zeroed(kind, count, most_bytes);
    if (!samples) return fail(samples.error());
    image.samples = std::move(*samples);

    const std::size_t size = size_of(kind);
    std::vector<std::uint8_t> row(header.row_size());
    Rows rows(header, section);
    for (std::size_t channel = 0; channel != channels; ++channel)
        for (std::size_t y = 0; y != header.height; ++y) {
            if (auto fine = rows.next(row); !fine) return fail(fine.error());
            std::uint8_t* to = image.samples.bytes.data() + (y * header.width * channels + channel) * size;
            for (std::size_t x = 0; x != header.width; ++x) put_sample(&row[x * size], to + x * channels * size, size);
        }
    return image;
}
