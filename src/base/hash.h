// Names for bytes: a drawing names its pictures by SHA-256 in memory, by BLAKE3 on disk.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

using Hash = std::array<std::uint8_t, 32>;

Hash sha256(std::string_view bytes);
Hash blake3(std::string_view bytes);

// Two lower-case digits a byte; read back only in exactly that form.
std::string to_hex(std::string_view bytes);
std::string to_hex(const Hash& hash);
std::optional<Hash> hash_from_hex(std::string_view digits);
