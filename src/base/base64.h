// Bytes as text, in the standard alphabet and with padding.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string to_base64(std::string_view bytes);
// None for anything but what an encoder writes: no spaces, whole groups of four, no stray bits.
std::optional<std::string> from_base64(std::string_view text);
