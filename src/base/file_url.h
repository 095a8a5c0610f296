// Files as the desktop names them: "file:///home/me/my%20drawing.qvec".
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

std::string file_url(const std::filesystem::path& file);
std::optional<std::filesystem::path> file_of_url(std::string_view url);  // none for addresses of other kinds
