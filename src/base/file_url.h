// Files as the desktop names them: "file:///home/me/my%20drawing.qvec".
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// "my drawing" for "my%20drawing". A stray percent sign stands for itself.
std::string percent_decoded(std::string_view text);

std::string file_url(const std::filesystem::path& file);
std::optional<std::filesystem::path> file_of_url(std::string_view url);  // none for addresses of other kinds
