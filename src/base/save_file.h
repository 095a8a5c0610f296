// Files replaced whole: a save that fails, or is killed half way, leaves the old file as it was. Only where no new file
// can take its place, such as in a folder that takes none, the old one is written into, with a copy of it elsewhere
// meanwhile.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/result.h"

Result<void> write_file_replacing(const std::filesystem::path& target, std::string_view bytes);

std::filesystem::path backup_of(const std::filesystem::path& file);  // of "drawing.qvec", "drawing.bak.qvec"

// The same for a file that is written in pieces. Without `finish`, nothing of it remains.
class FileReplacement {
public:
    static Result<FileReplacement> begin(const std::filesystem::path& target);
    FileReplacement(FileReplacement&& other) noexcept;
    FileReplacement& operator=(FileReplacement&&) = delete;
    ~FileReplacement();

    Result<void> write(std::string_view bytes);
    Result<void> flush();              // what takes long on slow drives
    Result<void> keep_backup() const;  // there is none of a file that did not exist
    // A crash while it finishes leaves neither the old file nor the new one, so what it writes must be kept elsewhere.
    bool is_at_risk() const { return in_place_; }
    Result<void> finish();

private:
    FileReplacement() = default;

    std::filesystem::path written_file() const;
    Result<void> write_into_target();

    std::filesystem::path target_, temporary_;
    int file_ = -1;
    bool replaces_ = false;
    bool in_place_ = false;  // the old file is written into
};
