// What the program writes down before a failed assert or a stray exception ends it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

// From now on a failed assert or a stray exception writes "last-panic.txt" in this folder, in place of the usual
// words on standard error: version and process, place (scrambled), message.
void report_fatal_errors_in(const std::filesystem::path& folder);

// Scrambles and unscrambles, with the same seed.
std::string scramble(std::string_view bytes, std::uint64_t seed);
inline constexpr std::uint64_t fatal_place_seed = 0x5b1f0c6a9d3e7248;
