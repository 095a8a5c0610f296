/*
 * Reads a PSD file front to back: header, color table, resources, layers and then the merged
 * image, the only pixels that are decoded. Each part is cut out as a Cursor of its own, so a wrong
 * length inside it cannot lead into the next part. Layers are walked just to count them and to
 * hold their sizes against the limits. Blocks and resources are views into the file's bytes, which
 * must outlive them; metadata copies what the result keeps.
 */
#include "pictures/psd.h"

#include <algorithm>

#include "pictures/bytes.h"

namespace {

using raster_error::damaged;
using raster_error::too_large;

enum Mode : std::uint32_t { gray = 1, rgb = 3, cmyk = 4, duotone = 8, lab = 9 };

constexpr std::uint32_t most_channels = 56, farthest = 300'000;
constexpr std::size_t most_resources = 10'000, most_blocks = 4096;

// Moves through a part of the file. Whatever would lead behind its end fails, and all that follows.
class Cursor {
public:
    explicit Cursor(std::string_view bytes) : bytes_(bytes) {}

    std::string_view take(std::uint64_t size) {
        // Comparing with what is left, rather than adding to at_, keeps a huge 64-bit length from
        // wrapping around. Moving to the end makes later reads fail too, so callers can read
        // several fields and ask failed() once.
        if (size > left()) {
            failed_ = true;
            at_ = bytes_.size();
            return {};
        }
        at_ += size;
        return bytes_.substr(at_ - size, size);
    }
    std::uint32_t u16() { return BigEndian{take(2)}.u16(0); }
    std::uint32_t u32() { return BigEndian{take(4)}.u32(0); }
    std::uint64_t length(bool wide) {
        // The high half needs a statement of its own, since the two operands of | may be evaluated
        // in either order.
        const std::uint64_t high = wide ? u32() : 0;
        return high << 32 | u32();
    }
    std::string_view section(bool wide) { return take(length(wide)); }
    // A length byte and so many others, filled up.
    void skip_short_text(std::size_t multiple) {
        const std::size_t size = BigEndian{take(1)}.byte(0);
        take(size);
        // The length byte counts towards the multiple. A text of 5 with a multiple of 4 has 6
        // bytes, so 2 more are skipped.
        if (const std::size_t over = (size + 1) % multiple) take(multiple - over);
    }

    std::size_t left() const { return bytes_.size() - at_; }
    std::string_view rest() const { return bytes_.substr(at_); }
    bool failed() const { return failed_; }

private:
    std::string_view bytes_;
    std::size_t at_ = 0;
    bool failed_ = false;
};

Error ends_early() { return damaged("the file ends early"); }

Result<PsdHeader> read_header(Cursor& file, const DecodeLimits& limits) {
    const std::string_view signature = file.take(4);
    if (file.failed()) return fail(ends_early());
    if (signature != "8BPS") return fail(damaged("not a PSD file"));
    const std::uint32_t version = file.u16();
    // A file that stops within the version is reported as ending early, not as having an unknown
    // version.
    if (!file.failed() && version != 1 && version != 2) return fail(damaged("unknown PSD version"));
    file.take(6);
    PsdHeader header{.large = version == 2};
    header.channels = file.u16();
    header.height = file.u32();
    header.width = file.u32();
    header.depth = file.u16();
    header.mode = file.u16();
    if (file.failed()) return fail(ends_early());

    // Version 2 files may be ten times as long on each side, and many of their lengths take 8
    // bytes instead of 4.
    const std::uint32_t longest = header.large ? 300'000 : 30'000;
    if (std::min(header.width, header.height) < 1 || std::max(header.width, header.height) > longest)
        return fail(damaged("impossible canvas size"));
    if (header.channels < 1 || header.channels > most_channels) return fail(damaged("impossible channel count"));
    constexpr std::uint32_t modes[] = {gray, rgb, cmyk, duotone, lab}, depths[] = {8, 16, 32};
    if (!std::ranges::count(modes, header.mode) || !std::ranges::count(depths, header.depth))
        return fail(raster_error::unsupported());
    // This asks about a single channel: a depth of 16 counts as 2 bytes a pixel.
    if (auto fine = check_decode_limits(limits, header.width, header.height, header.depth / 8); !fine)
        return fail(fine.error());
    return header;
}

struct Block {
    std::string_view key, data;
};
// Reads tagged blocks until fewer than 12 bytes are left, the least that signature, key and length
// take. An unknown signature ends the list without an error, while a block that is too long fails
// it. most_bytes holds for each block, not for their sum.
Result<std::vector<Block>> read_blocks(Cursor& in, bool large, std::uint64_t most_bytes) {
    constexpr std::string_view long_ones[] = {
        "LMsk", "Lr16", "Lr32", "Layr", "Mt16", "Mt32", "Mtrn", "Alph", "FMsk", "lnk2", "FEid", "FXid", "PxSD"};
    std::vector<Block> blocks;
    while (in.left() >= 12) {
        const std::string_view signature = in.take(4), key = in.take(4);
        if (signature != "8BIM" && signature != "8B64") break;
        // In large files only the keys listed above have 8-byte lengths. Reading the wrong width
        // would shift everything behind it.
        const std::uint64_t size = in.length(large && std::ranges::count(long_ones, key));
        if (in.failed() || size > in.left()) return fail(damaged("a layer block runs past its section"));
        if (size > most_bytes) return fail(too_large("a layer block is larger than allowed"));
        // Zeros behind a block are skipped as filling, however many there are. No block is lost by
        // that, since signatures start with the digit 8.
        blocks.push_back({key, in.take(size)});
        if (blocks.size() > most_blocks) return fail(too_large("too many layer blocks"));
        while (in.left() && in.rest()[0] == 0) in.take(1);
    }
    return blocks;
}

// Holds references, so header and limits have to outlive it.
struct Layers {
    const PsdHeader& header;
    const DecodeLimits& limits;

    // Their pixels are not read, only whether they keep to the limits.
    Result<PsdLayers> read(std::string_view section) const {
        PsdLayers layers;
        if (section.size() < 2) return layers;
        Cursor in(section);
        // The count is signed, and a negative one says that the merged image has alpha: 0xFFFD is
        // -3, which means three layers and merged alpha.
        const int count = static_cast<std::int16_t>(in.u16());
        layers.count = static_cast<std::size_t>(std::abs(count));
        layers.merged_alpha = count < 0;
        if (layers.count > limits.layers) return fail(too_large("more layers than allowed"));
        // The pixels of all layers come after the last record. Their lengths are collected here
        // first and stepped over afterwards, which shows whether the file holds them all.
        std::vector<std::uint64_t> channels;
        for (std::size_t i = 0; i != layers.count; ++i)
            if (auto fine = read_record(in, channels); !fine) return fail(fine.error());
        for (const std::uint64_t size : channels) in.take(size);
        if (in.failed()) return fail(ends_early());
        return layers;
    }

private:
    struct Box {
        std::int64_t top, left, bottom, right;
    };
    static Box read_box(Cursor& in) {
        // Edges are signed, as layers may start left of or above the canvas. In 64 bits their
        // differences cannot overflow.
        const auto number = [&] { return std::int64_t{static_cast<std::int32_t>(in.u32())}; };
        Box box{};
        box.top = number();
        box.left = number();
        box.bottom = number();
        box.right = number();
        return box;
    }

    Result<void> check(const Box& box, std::uint64_t channels) const {
        // Empty boxes have no pixels, so their position does not matter either.
        if (box.right <= box.left || box.bottom <= box.top) return {};
        if (auto fine =
                check_decode_limits(limits, box.right - box.left, box.bottom - box.top, channels * (header.depth / 8));
            !fine)
            return fine;
        // Layers may reach 300,000 pixels beyond each side. On a canvas 1,000 wide, left may go
        // down to -300,000 and right up to 301,000.
        if (box.left < -std::int64_t{farthest} || box.top < -std::int64_t{farthest} ||
            box.right > std::int64_t{header.width} + farthest || box.bottom > std::int64_t{header.height} + farthest)
            return fail(damaged("a layer lies far outside the canvas"));
        return {};
    }

    // Checks one layer record and adds the lengths of its channels to the list. It leaves the
    // cursor at the next record, whatever the extra part holds, because that part is taken as a
    // whole.
    Result<void> read_record(Cursor& in, std::vector<std::uint64_t>& channels) const {
        const Box own = read_box(in);
        const std::uint32_t count = in.u16();
        if (count > most_channels) return fail(damaged("too many channels in a layer"));
        for (std::uint32_t i = 0; i != count; ++i) {
            in.take(2);
            channels.push_back(in.length(header.large));
        }
        // If the file stops here, the later test reports that instead of a bad signature.
        if (in.take(4) != "8BIM" && !in.failed()) return fail(damaged("bad blend mode signature"));
        in.take(8);
        const std::uint32_t size = in.u32();
        if (in.failed()) return fail(ends_early());
        if (size > in.left()) return fail(damaged("a layer record runs past its section"));
        Cursor extra(in.take(size));
        // The mask's length comes first in the extra part. If it is too long, the mask is empty
        // and passes check_mask, but extra has failed and is caught below.
        Cursor mask(extra.section(false));
        // The layer's colors and one more channel for its transparency.
        if (auto fine = check(own, color_channels(header.model()) + 1); !fine) return fine;
        if (auto fine = check_mask(mask); !fine) return fine;
        extra.section(false);
        // The layer's name, filled up to a multiple of 4 together with its length byte.
        extra.skip_short_text(4);
        if (extra.failed()) return fail(ends_early());
        const auto blocks = read_blocks(extra, header.large, limits.memory);
        return blocks ? Result<void>() : fail(blocks.error());
    }

    Result<void> check_mask(Cursor& mask) const {
        // Kept from the start, because left() shrinks with each read and the test for 36 means the
        // whole mask part.
        const std::size_t size = mask.left();
        if (size == 0) return {};
        const Box drawn = read_box(mask);
        mask.take(1);
        const std::uint32_t flags = BigEndian{mask.take(1)}.byte(0);
        if (mask.failed()) return fail(ends_early());
        if (auto fine = check(drawn, 1); !fine) return fine;
        // The first box and its two single bytes take 18, and a second mask needs another 18.
        if (size < 36) return {};
        if (flags & 16) {  // how dense and soft masks are
            const std::uint32_t settings = BigEndian{mask.take(1)}.byte(0);
            constexpr std::size_t sizes[] = {1, 8, 1, 8};
            // Each of the four low bits announces a value of 1 or 8 bytes. Settings of 3 mean 1 +
            // 8 = 9 bytes to skip before the second mask.
            for (int bit = 0; bit != 4; ++bit)
                if (settings >> bit & 1) mask.take(sizes[bit]);
        }
        if (mask.failed()) return fail(ends_early());
        if (mask.left() < 18) return {};
        // Two bytes come before the second box, which with its 16 makes up the 18 tested above.
        mask.take(2);
        return check(read_box(mask), 1);
    }
};

Result<PsdLayers> read_layers(const PsdHeader& header, const DecodeLimits& limits, std::string_view section) {
    if (section.empty()) return PsdLayers();
    const Layers reader{header, limits};
    Cursor in(section);
    const std::string_view records = in.section(header.large);
    if (in.failed()) return fail(ends_early());
    auto layers = reader.read(records);
    // Layers found in the usual place are final, and so is an error. Only a count of 0 leads on to
    // the blocks.
    if (!layers || layers->count) return layers;
    if (in.left() >= 4) in.take(std::min<std::size_t>(in.u32(), in.left()));
    // Deep colors keep their layers elsewhere.
    const auto blocks = read_blocks(in, header.large, limits.memory);
    const std::string_view key = header.depth == 32 ? "Lr32" : "Lr16";
    // The block's data starts with a layer count just like the usual records, so the same reader
    // takes it.
    if (blocks)
        if (const auto found = std::ranges::find(*blocks, key, &Block::key); found != blocks->end())
            return reader.read(found->data);
    // Blocks that cannot be read or lack the key also end here, with no layers.
    return layers;
}

RasterMetadata metadata(const std::vector<PsdResource>& resources) {
    // The first resource with the number counts. One that is absent gives an empty view, just like
    // one without data.
    const auto get = [&](std::uint32_t id) {
        const auto found = std::ranges::find(resources, id, &PsdResource::id);
        return found == resources.end() ? std::string_view() : found->data;
    };
    enum Id : std::uint32_t { iptc = 1028, resolution = 1005, icc = 1039, exif = 1058, second_exif = 1059, xmp = 1060 };
    RasterMetadata about{
        .icc = std::string(get(icc)),
        .exif = std::string(get(get(exif).empty() ? second_exif : exif)),
        .xmp = std::string(get(xmp)),
        .iptc = std::string(get(iptc))};
    // The last number read starts at 8 and ends at 12. Resolutions are fixed-point with 16 bits of
    // fraction: 4,718,592 / 65,536 = 72.
    if (const BigEndian from{get(resolution)}; from.bytes.size() >= 12) {
        const double unit = (from.u16(4) == 2 ? 2.54 : 1) / 65536;  // centimetres or inches
        about.resolution = {from.u32(0) * unit, from.u32(8) * unit};
    }
    return about;
}

}  // namespace

PixelModel PsdHeader::model() const {
    switch (mode) {
        case gray:
        // Duotone is treated as plain gray; its inks are not applied.
        case duotone: return PixelModel::gray;
        case cmyk: return PixelModel::cmyk;
        case lab: return PixelModel::lab;
        default: return PixelModel::rgb;
    }
}

// Returns views into section. Resources larger than most are left out without an error, so that
// one huge entry does not spoil the file, and an unknown signature ends the list.
Result<std::vector<PsdResource>> read_psd_resources(std::string_view section, std::uint64_t most) {
    constexpr std::string_view signatures[] = {"8BIM", "AgHg", "DCSR", "MeSa", "PHUT"};
    std::vector<PsdResource> resources;
    Cursor in(section);
    // An entry takes at least 12 bytes: signature 4, number 2, empty name with filling 2 and
    // length 4.
    while (in.left() >= 12) {
        if (!std::ranges::count(signatures, in.take(4))) break;
        const std::uint32_t id = in.u16();
        in.skip_short_text(2);
        const std::string_view data = in.section(false);
        if (in.failed()) return fail(ends_early());
        if (data.size() <= most) resources.push_back({id, data});
        if (resources.size() > most_resources) return fail(too_large("too many image resources"));
        // Data of odd length is followed by one byte of filling, which the last entry may lack.
        if (data.size() % 2 && in.left()) in.take(1);
    }
    return resources;
}

Result<PictureFile> read_psd(std::string_view bytes, const DecodeLimits& limits) {
    Cursor file(bytes);
    const auto header = read_header(file, limits);
    if (!header) return fail(header.error());
    file.section(false);  // a table of colors
    const std::string_view described = file.section(false);
    // Without this test a cut-off section would pass for an empty one, since take returns an empty
    // view in both cases.
    if (file.failed()) return fail(ends_early());
    // Even with a smaller limit for metadata, resources of up to 1,048,576 bytes are kept.
    const auto resources = read_psd_resources(described, std::max<std::uint64_t>(limits.metadata, 1 << 20));
    if (!resources) return fail(resources.error());
    const std::string_view section = file.section(header->large);
    if (file.failed()) return fail(ends_early());
    const auto layers = read_layers(*header, limits, section);
    if (!layers) return fail(layers.error());
    // The cursor now stands right behind the layers, where the merged image starts. The layers
    // have to be read before it, as they tell whether it has alpha.
    auto image = read_psd_merged_image(*header, *layers, file.rest(), limits.memory);
    if (!image) return fail(image.error());
    return PictureFile{metadata(*resources), std::move(*image)};
}
