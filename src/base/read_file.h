// Files read as bytes.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <new>
#include <string>

#include "base/memory.h"
#include "base/result.h"

// `fill` writes at most `size` bytes to the place it is given, and gives their number. Sizes come from files, so
// that a lack of memory is a failure like others.
template <class Fill>
Result<std::string> make_bytes(std::uint64_t size, Fill fill) {
    std::string bytes;
    if (size > bytes.max_size()) return fail(tr("does not fit in memory"));
    try {
        make_room(bytes, size);
        bytes.resize_and_overwrite(size, [&](char* at, std::size_t) { return fill(at); });
    } catch (const std::bad_alloc&) {
        return fail(tr("does not fit in memory"));
    }
    return bytes;
}

class InputFile {
public:
    static Result<InputFile> open(const std::filesystem::path& path);

    std::uint64_t size() const { return size_; }
    Result<std::string> read(std::uint64_t at, std::uint64_t size) const;  // fails when the file ends before

private:
    InputFile(std::shared_ptr<const int> file, std::uint64_t size) : file_(std::move(file)), size_(size) {}
    std::shared_ptr<const int> file_;
    std::uint64_t size_;
};

Result<std::string> read_file(const std::filesystem::path& path, std::uint64_t most = UINT64_MAX);
