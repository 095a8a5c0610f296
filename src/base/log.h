// What the program reports while it runs: on standard error and, once there is one, in a file.
#pragma once

#include <fmt/format.h>

#include <cstdint>
#include <filesystem>
#include <string_view>

enum class LogLevel : std::uint8_t { off, error, warn, info, debug, trace };

// Reports up to this level from now on; before, there are none. With a folder they also go to its "app.log",
// after one of more than 1 MiB has moved to "app.1.log".
void start_log(LogLevel most, const std::filesystem::path& folder = {});
LogLevel log_level_from_environment();  // PDF_EDITOR_LOG: "error", "warn", "info", "debug" or "trace"

bool logs(LogLevel level);
void write_log(LogLevel level, std::string_view module, std::string_view message);

// log_warn("vector_app::editor", "no autosave journal: {}", reason);
struct Log {
    LogLevel level;

    template <class... Args>
    void operator()(std::string_view module, fmt::format_string<Args...> text, Args&&... args) const {
        if (logs(level)) write_log(level, module, fmt::format(text, std::forward<Args>(args)...));
    }
};
inline constexpr Log log_error{LogLevel::error}, log_warn{LogLevel::warn}, log_info{LogLevel::info},
    log_debug{LogLevel::debug}, log_trace{LogLevel::trace};
