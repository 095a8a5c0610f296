/*
 * Writes each report as one line to standard error and, if a folder was given, to a log file.
 * start_log sets the level and opens the file; the Log objects ask logs before they format a text,
 * and write_log itself does not check the level again. The level is atomic and read without a
 * lock, while file_lock guards the file's descriptor.
 */
#include "base/log.h"

#include <fcntl.h>
#include <strings.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <ctime>
#include <mutex>

namespace fs = std::filesystem;

namespace {
// Indexed by the value of LogLevel, so both must keep the same order.
constexpr std::array level_words = {"OFF", "ERROR", "WARN", "INFO", "DEBUG", "TRACE"};
constexpr std::uintmax_t full_log = 1 << 20;

std::atomic<LogLevel> most_reported{LogLevel::off};
std::mutex file_lock;
int log_file = -1;

int open_log_file(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    const fs::path path = folder / "app.log";
    // The size is looked at only here, so a file may grow past the limit while it is open. The
    // rename replaces an older "app.1.log"; if it fails, reports go on in the old file.
    if (const auto size = fs::file_size(path, error); !error && size > full_log)
        fs::rename(path, folder / "app.1.log", error);
    return open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
}

std::string local_time() {
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    localtime_r(&now, &parts);
    char text[32];
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &parts)};
}

// A report that cannot be written is lost; there is nobody left to tell.
void write_line(int file, std::string_view line) {
    [[maybe_unused]] const ssize_t written = write(file, line.data(), line.size());
}
}  // namespace

void start_log(LogLevel most, const fs::path& folder) {
    const std::lock_guard lock(file_lock);
    if (log_file >= 0) close(log_file);
    log_file = folder.empty() ? -1 : open_log_file(folder);
    most_reported = most;
}

LogLevel log_level_from_environment() {
    const char* word = std::getenv("PDF_EDITOR_LOG");
    // Starts behind "OFF", so that word, like an unknown one, gives warn.
    for (std::size_t level = 1; word != nullptr && level != level_words.size(); ++level)
        if (strcasecmp(word, level_words[level]) == 0) return static_cast<LogLevel>(level);
    return LogLevel::warn;
}

bool logs(LogLevel level) { return level <= most_reported; }

void write_log(LogLevel level, std::string_view module, std::string_view message) {
    // The line is put together first so that it goes out in a single write.
    const std::string line = fmt::format("[{} {}] {}\n", level_words[static_cast<std::size_t>(level)], module, message);
    write_line(STDERR_FILENO, line);
    const std::lock_guard lock(file_lock);
    if (log_file >= 0) write_line(log_file, local_time() + " " + line);
}
