// Where a path leads: people keep files and folders elsewhere, and leave a link.
#pragma once

#include <filesystem>

inline std::filesystem::path without_links(const std::filesystem::path& path) {  // unchanged when nothing is there
    std::error_code error;
    std::filesystem::path real = std::filesystem::canonical(path, error);
    return error ? path : real;
}
