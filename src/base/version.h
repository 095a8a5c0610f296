// What the program is called, and its version, as the build names it.
#pragma once

#include <string_view>

extern const std::string_view app_version;

inline constexpr std::string_view app_name = "Vorm Illustration";
inline constexpr std::string_view app_key = "vorm-vector";           // to servers and assistants
inline constexpr std::string_view app_id = "org.vorm.illustration";  // of its data folder and desktop entry
