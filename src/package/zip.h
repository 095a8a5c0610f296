// ZIP archives with stored, DEFLATE and Zstandard entries.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/read_file.h"
#include "base/result.h"

enum class ZipMethod : std::uint16_t { stored = 0, deflate = 8, zstandard = 93 };

struct ZipEntry {
    std::string name;
    ZipMethod method = ZipMethod::stored;
    bool encrypted = false;
    std::uint32_t checksum = 0;
    std::uint64_t packed_size = 0, size = 0;
    std::uint64_t header_at = 0;

    // How many bytes each packed one stands for. Small entries are harmless at any rate, and count as 1.
    std::uint64_t packing() const;
};
inline constexpr std::uint64_t tightest_packing = 1000;  // beyond, an archive may be made to fill the memory

class ZipWriter {
public:
    using Out = std::function<Result<void>(std::string_view bytes)>;
    explicit ZipWriter(Out out) : out_(std::move(out)) {}

    // What would pack tighter than readers accept is stored.
    Result<void> add(std::string name, std::string_view bytes, ZipMethod method);
    Result<void> finish();

private:
    Result<void> write(std::string_view bytes);

    Out out_;
    std::uint64_t at_ = 0;
    std::vector<ZipEntry> entries_;
};

class ZipReader {
public:
    static Result<ZipReader> open(InputFile file);

    const std::vector<ZipEntry>& entries() const { return entries_; }
    Result<std::string> read(const ZipEntry& entry) const;  // exactly `size` bytes that match the checksum

private:
    explicit ZipReader(InputFile file) : file_(std::move(file)) {}

    InputFile file_;
    std::vector<ZipEntry> entries_;
};
