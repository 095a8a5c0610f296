// The documents opened or saved last, newest first: `recent.json`.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

using RecentFiles = std::vector<std::filesystem::path>;

constexpr std::size_t most_recent_files = 20;

// Puts a path without links first. The list never grows beyond the limit, nor beyond `most_recent_files`.
void add_recent(RecentFiles& files, std::filesystem::path path, std::size_t limit);

RecentFiles read_recent_files(std::string_view text);  // empty when the text is damaged
std::string write_recent_files(const RecentFiles& files);
