/*
 * Writes and reads ZIP archives whose entries are stored, deflated or packed with Zstandard, with
 * 64-bit fields where numbers outgrow the usual ones. ZipWriter works in one pass: add sends out a
 * header and the content and remembers the entry, and finish writes the directory from what was
 * remembered, without which the archive cannot be opened. ZipReader goes the other way, from the
 * end record to the directory, and fetches an entry's content only when asked, checking its size
 * and checksum.
 */
#include "package/zip.h"

#include <libdeflate.h>
#include <zstd.h>

#include <algorithm>
#include <memory>

namespace {
constexpr std::uint32_t entry_mark = 0x04034b50, directory_mark = 0x02014b50, end_mark = 0x06054b50;
constexpr std::uint32_t wide_end_mark = 0x06064b50, wide_end_place_mark = 0x07064b50;
constexpr std::size_t entry_header_size = 30, directory_header_size = 46, end_size = 22, wide_end_size = 56;
// Limits how much open loads at the word of the end record.
constexpr std::uint64_t largest_directory = 64 << 20;
// A number that does not fit its field is written as this, and stands in a wide field elsewhere.
constexpr std::uint64_t wide = 0xffff'ffff, wide_count = 0xffff;

// Writes the lowest byte first and drops what does not fit: put16 of 0x12345 gives 45 23. Callers
// cap large values or move them to wide fields beforehand.
void put(std::string& out, std::uint64_t value, int bytes) {
    for (; bytes != 0; --bytes, value >>= 8) out += static_cast<char>(value);
}
void put16(std::string& out, std::uint64_t value) { put(out, value, 2); }
void put32(std::string& out, std::uint64_t value) { put(out, value, 4); }
void put64(std::string& out, std::uint64_t value) { put(out, value, 8); }

// Reads the lowest byte first, so d0 07 00 00 gives 2000. The caller must have checked that the
// bytes are there. Without the cast, bytes from 0x80 on would count as negative where char is
// signed and spoil the higher ones.
std::uint64_t get(std::string_view in, std::size_t at, int bytes) {
    std::uint64_t value = 0;
    while (bytes != 0) value = value << 8 | static_cast<unsigned char>(in[at + static_cast<std::size_t>(--bytes)]);
    return value;
}
std::uint64_t get16(std::string_view in, std::size_t at) { return get(in, at, 2); }
std::uint64_t get32(std::string_view in, std::size_t at) { return get(in, at, 4); }
std::uint64_t get64(std::string_view in, std::size_t at) { return get(in, at, 8); }

// Makes both forms of an entry's header, the short one before its content and the longer one in
// the directory, which adds attributes and the place of the first.
std::string header(const ZipEntry& entry, bool in_directory) {
    std::string wide_fields;
    // Both sizes go wide together, even if one would fit. A value of exactly 0xffffffff has to go
    // wide as well, since in the plain field it means "look elsewhere".
    const bool wide_sizes = entry.size >= wide || entry.packed_size >= wide;
    const bool wide_place = in_directory && entry.header_at >= wide;
    if (wide_sizes) {
        put64(wide_fields, entry.size);
        put64(wide_fields, entry.packed_size);
    }
    if (wide_place) put64(wide_fields, entry.header_at);
    std::string extra;
    if (!wide_fields.empty()) {
        // Field kind 1 holds the wide numbers. Its length is 16 for the sizes alone, 8 for the
        // place alone and 24 for both.
        put16(extra, 1);
        put16(extra, wide_fields.size());
        extra += wide_fields;
    }

    const bool ascii = std::ranges::none_of(entry.name, [](char c) { return (c & 0x80) != 0; });
    // The later conditions ask for more than the earlier ones, so the highest need wins: a
    // Zstandard entry with wide fields gets 63, not 45.
    int needed_version = entry.method == ZipMethod::deflate ? 20 : 10;
    if (!extra.empty()) needed_version = 45;
    if (entry.method == ZipMethod::zstandard) needed_version = 63;
    std::string out;
    put32(out, in_directory ? directory_mark : entry_mark);
    if (in_directory) put16(out, 3 << 8 | needed_version);  // made on Unix
    put16(out, static_cast<std::uint64_t>(needed_version));
    // Bit 11 says that the name is UTF-8, which makes no difference for plain ASCII.
    put16(out, ascii ? 0 : 1 << 11);
    put16(out, static_cast<std::uint64_t>(entry.method));
    // Time and date are fixed, so the same entries give the same bytes whenever they are written.
    put16(out, 0);
    put16(out, 1 << 5 | 1);  // 1 January 1980
    put32(out, entry.checksum);
    put32(out, wide_sizes ? wide : entry.packed_size);
    put32(out, wide_sizes ? wide : entry.size);
    put16(out, entry.name.size());
    put16(out, extra.size());
    if (in_directory) {
        put(out, 0, 6);
        // The upper half holds the Unix mode: an ordinary file that its owner may write and others
        // may read.
        put32(out, std::uint64_t{0100644} << 16);
        put32(out, wide_place ? wide : entry.header_at);
    }
    return out + entry.name + extra;
}

// The room is the most that the method can need for this input, so packing does not fail for lack
// of space. Whatever is not deflate is taken for Zstandard, so stored content must not come here.
Result<std::string> pack(std::string_view bytes, ZipMethod method) {
    if (method == ZipMethod::deflate) {
        const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
            libdeflate_alloc_compressor(6), libdeflate_free_compressor);
        const std::size_t most = libdeflate_deflate_compress_bound(packer.get(), bytes.size());
        return make_bytes(most, [&](char* into) {
            return libdeflate_deflate_compress(packer.get(), bytes.data(), bytes.size(), into, most);
        });
    }
    const std::size_t most = ZSTD_compressBound(bytes.size());
    // Kept outside the lambda, because an error is encoded in the returned size. The buffer is
    // told 0 and the error is looked at afterwards.
    std::size_t size = 0;
    auto packed = make_bytes(most, [&](char* into) {
        size = ZSTD_compress(into, most, bytes.data(), bytes.size(), 3);
        return ZSTD_isError(size) ? 0 : size;
    });
    if (ZSTD_isError(size)) return fail(ZSTD_getErrorName(size));
    return packed;
}

// Gives the content exactly the room that the directory claims. More than that is an error here,
// while less comes back as a shorter string, which ZipReader::read then refuses.
Result<std::string> unpack(std::string_view packed, const ZipEntry& entry) {
    const char* failure = nullptr;
    auto bytes = make_bytes(entry.size, [&](char* into) {
        std::size_t size = 0;
        if (entry.method == ZipMethod::deflate) {
            const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> unpacker(
                libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
            const auto result =
                libdeflate_deflate_decompress(unpacker.get(), packed.data(), packed.size(), into, entry.size, &size);
            if (result == LIBDEFLATE_INSUFFICIENT_SPACE)
                failure = "is not the size it claims";
            else if (result != LIBDEFLATE_SUCCESS)
                failure = "is packed wrongly";
        } else {
            size = ZSTD_decompress(into, entry.size, packed.data(), packed.size());
            if (ZSTD_isError(size)) {
                failure = "is packed wrongly";
                // On failure the size is an error code, far larger than the buffer, and must not
                // be taken for a length.
                size = 0;
            }
        }
        return size;
    });
    if (failure != nullptr) return fail(failure);
    return bytes;
}

struct Directory {
    std::uint64_t at = 0, size = 0, entries = 0;
};

// The end record stands at the end, before a comment of any length.
Result<Directory> find_directory(const InputFile& file) {
    // A comment has at most 65535 bytes, so the record begins within the last 65557 bytes, or
    // anywhere in a shorter file.
    const std::uint64_t tail_size = std::min<std::uint64_t>(file.size(), end_size + 0xffff);
    const auto tail = file.read(file.size() - tail_size, tail_size);
    if (!tail) return fail(tail.error());
    if (tail->size() < end_size) return fail("no ZIP archive");
    std::size_t end = tail->size() - end_size;
    // Searches from the back. The comment's length must also fit into what follows, so that a mark
    // that merely turns up in other bytes is less likely to be taken for the record.
    while (get32(*tail, end) != end_mark || get16(*tail, end + 20) > tail->size() - end - end_size)
        if (end-- == 0) return fail("no ZIP archive");

    Directory found{.at = get32(*tail, end + 16), .size = get32(*tail, end + 12), .entries = get16(*tail, end + 10)};
    // The record that leads to the wide end has 20 bytes and stands right before the end record.
    // The place it gives is at its byte 8, hence end - 12.
    if (end >= 20 && get32(*tail, end - 20) == wide_end_place_mark) {
        const auto wide_end = file.read(get64(*tail, end - 12), wide_end_size);
        if (!wide_end || get32(*wide_end, 0) != wide_end_mark) return fail("the ZIP archive has no directory");
        found = {.at = get64(*wide_end, 48), .size = get64(*wide_end, 40), .entries = get64(*wide_end, 32)};
    }
    return found;
}

// Replaces the numbers that did not fit their fields by those of the entry's extra fields.
bool read_wide_fields(std::string_view extra, ZipEntry& entry) {
    while (extra.size() >= 4) {
        const std::size_t kind = get16(extra, 0), size = get16(extra, 2);
        extra.remove_prefix(4);
        if (size > extra.size()) return true;  // other programs' fields are no matter
        std::string_view field = extra.substr(0, size);
        extra.remove_prefix(size);
        if (kind != 1) continue;
        // The field holds only the numbers that did not fit, in this order. If the place alone is
        // wide, it comes first, and a missing number makes the directory invalid.
        for (std::uint64_t* number : {&entry.size, &entry.packed_size, &entry.header_at}) {
            if (*number != wide) continue;
            if (field.size() < 8) return false;
            *number = get64(field, 0);
            field.remove_prefix(8);
        }
    }
    return true;
}
}  // namespace

// How many times larger the content is than its packed form. Up to 1 MiB it counts as 1, however
// tight; 10 MiB in 1000 bytes give 10485. The max avoids a division by zero.
std::uint64_t ZipEntry::packing() const { return size <= 1 << 20 ? 1 : size / std::max<std::uint64_t>(packed_size, 1); }

// All output goes through here, as the places in the headers and the directory rest on this count.
Result<void> ZipWriter::write(std::string_view bytes) {
    at_ += bytes.size();
    return out_(bytes);
}

Result<void> ZipWriter::add(std::string name, std::string_view bytes, ZipMethod method) {
    ZipEntry entry{
        .name = std::move(name),
        .method = method,
        .checksum = libdeflate_crc32(0, bytes.data(), bytes.size()),
        .packed_size = bytes.size(),
        .size = bytes.size(),
        .header_at = at_};
    std::string packed;
    if (method != ZipMethod::stored) {
        auto done = pack(bytes, method);
        if (!done) return fail(done.error());
        packed = std::move(*done);
        entry.packed_size = packed.size();
        // Content packed too tightly would be refused at opening, so it is stored whole instead.
        if (entry.packing() > tightest_packing) {
            entry.method = ZipMethod::stored;
            entry.packed_size = entry.size;
        }
    }
    if (auto written = write(header(entry, false)); !written) return written;
    if (auto written = write(entry.method == ZipMethod::stored ? bytes : packed); !written) return written;
    // Remembered only after header and content went out, so the directory does not list an entry
    // that failed.
    entries_.push_back(std::move(entry));
    return {};
}

Result<void> ZipWriter::finish() {
    const std::uint64_t start = at_, count = entries_.size();
    std::string directory;
    for (const ZipEntry& entry : entries_) directory += header(entry, true);
    const std::uint64_t size = directory.size(), wide_end_at = start + size;
    // The largest value of a field means "see the wide record", so 65535 entries already need that
    // record and 65534 do not.
    if (count >= wide_count || start >= wide || size >= wide) {
        put32(directory, wide_end_mark);
        // The length leaves out the mark and the length field itself, 4 and 8 bytes: 56 - 12 = 44.
        put64(directory, wide_end_size - 12);
        put16(directory, 3 << 8 | 45);
        put16(directory, 45);
        put64(directory, 0);  // one disk
        put64(directory, count);
        put64(directory, count);
        put64(directory, size);
        put64(directory, start);
        put32(directory, wide_end_place_mark);
        put32(directory, 0);
        put64(directory, wide_end_at);
        put32(directory, 1);
    }
    put32(directory, end_mark);
    put32(directory, 0);
    // The old end record follows in either case, with numbers that do not fit capped at the value
    // that points to the wide record.
    put16(directory, std::min(count, wide_count));
    put16(directory, std::min(count, wide_count));
    put32(directory, std::min(size, wide));
    put32(directory, std::min(start, wide));
    put16(directory, 0);
    return write(directory);
}

Result<ZipReader> ZipReader::open(InputFile file) {
    const auto found = find_directory(file);
    if (!found) return fail(found.error());
    const auto broken = fail("the ZIP archive's directory is broken");
    if (found->size > largest_directory) return broken;
    const auto directory = file.read(found->at, found->size);
    // Each entry takes at least 46 bytes, so a directory of 460 bytes cannot hold more than 10.
    // This bounds the loop before it starts.
    if (!directory || found->entries > directory->size() / directory_header_size) return broken;

    ZipReader reader(std::move(file));
    std::string_view left = *directory;
    for (std::uint64_t i = 0; i != found->entries; ++i) {
        if (left.size() < directory_header_size || get32(left, 0) != directory_mark) return broken;
        const std::size_t name = get16(left, 28), extra = get16(left, 30), comment = get16(left, 32);
        // The fixed part was checked just before, so the subtraction cannot wrap below zero.
        if (left.size() - directory_header_size < name + extra + comment) return broken;
        ZipEntry entry{
            .name = std::string(left.substr(directory_header_size, name)),
            .method = static_cast<ZipMethod>(get16(left, 10)),
            .encrypted = (get16(left, 8) & 1) != 0,
            .checksum = static_cast<std::uint32_t>(get32(left, 16)),
            .packed_size = get32(left, 20),
            .size = get32(left, 24),
            .header_at = get32(left, 42)};
        if (!read_wide_fields(left.substr(directory_header_size + name, extra), entry)) return broken;
        left.remove_prefix(directory_header_size + name + extra + comment);
        reader.entries_.push_back(std::move(entry));
    }
    return reader;
}

Result<std::string> ZipReader::read(const ZipEntry& entry) const {
    if (entry.encrypted) return fail("is encrypted");
    const auto header = file_.read(entry.header_at, entry_header_size);
    if (!header || get32(*header, 0) != entry_mark) return fail("is not where the archive says");
    // The lengths come from the entry's own header, because its extra field may differ from the
    // one in the directory: header adds a wide place only there.
    const std::uint64_t at = entry.header_at + entry_header_size + get16(*header, 26) + get16(*header, 28);
    auto bytes = file_.read(at, entry.packed_size);
    if (!bytes) return bytes;
    switch (entry.method) {
        case ZipMethod::stored: break;
        case ZipMethod::deflate:
        case ZipMethod::zstandard: bytes = unpack(*bytes, entry); break;
        default: return fail("is packed in an unknown way");
    }
    if (!bytes) return bytes;
    // Catches a stored entry whose two sizes differ and packed content that ends early.
    if (bytes->size() != entry.size) return fail("is not the size it claims");
    if (libdeflate_crc32(0, bytes->data(), bytes->size()) != entry.checksum) return fail("does not match its checksum");
    return bytes;
}
