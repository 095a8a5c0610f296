#include "base/read_file.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/system_failure.h"

namespace fs = std::filesystem;

Result<InputFile> InputFile::open(const fs::path& path) {
    const int opened = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe would wait for its writer
    if (opened < 0) return system_failure();
    std::shared_ptr<const int> file(new int(opened), [](const int* file) {
        close(*file);
        delete file;
    });
    struct stat found {};
    if (fstat(opened, &found) != 0) return system_failure();
    if (S_ISDIR(found.st_mode)) return system_failure(EISDIR);
    if (!S_ISREG(found.st_mode)) return fail(tr("this is not a file"));
    return InputFile(std::move(file), static_cast<std::uint64_t>(found.st_size));
}

// Reads anew each time: a mapped file that somebody cuts short would end the program.
Result<std::string> InputFile::read(std::uint64_t at, std::uint64_t size) const {
    if (at > size_ || size > size_ - at) return fail(tr("the file is cut short"));
    int error = 0;
    auto bytes = make_bytes(size, [&](char* into) {
        std::size_t done = 0;
        while (done != size) {
            const ssize_t got = pread(*file_, into + done, size - done, static_cast<off_t>(at + done));
            if (got < 0 && errno == EINTR) continue;
            if (got < 0) error = errno;
            if (got <= 0) break;
            done += static_cast<std::size_t>(got);
        }
        return done;
    });
    if (error != 0) return system_failure(error);
    if (bytes && bytes->size() != size) return fail(tr("the file is cut short"));
    return bytes;
}

Result<std::string> read_file(const fs::path& path, std::uint64_t most) {
    const auto file = InputFile::open(path);
    if (!file) return fail(file.error());
    if (file->size() > most) return fail(fmt::format("{} is {} bytes", path.string(), file->size()));
    return file->read(0, file->size());
}
