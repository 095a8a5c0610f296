#include "base/file_url.h"

#include <fmt/format.h>

#include "base/numbers.h"

static constexpr std::string_view start = "file://";

std::string percent_decoded(std::string_view text) {
    std::string decoded;
    for (std::size_t i = 0; i != text.size(); ++i) {
        // The length is checked before the digits are read, so "%4" at the end stays as it is,
        // while "%20" gives 2 * 16 + 0 = 32, a space.
        const bool is_code =
            text[i] == '%' && i + 2 < text.size() && hex_digit(text[i + 1]) >= 0 && hex_digit(text[i + 2]) >= 0;
        decoded += is_code ? static_cast<char>(hex_digit(text[i + 1]) * 16 + hex_digit(text[i + 2])) : text[i];
        if (is_code) i += 2;
    }
    return decoded;
}

std::string file_url(const std::filesystem::path& file) {
    // The slash is among the plain characters, which keeps the folders of a path apart.
    constexpr std::string_view plain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789/-._~";
    std::string url(start);
    for (const char c : file.native())
        if (plain.find(c) != plain.npos)
            url += c;
        else
            url += fmt::format("%{:02X}", static_cast<unsigned char>(c));
    return url;
}

std::optional<std::filesystem::path> file_of_url(std::string_view url) {
    if (!url.starts_with(start)) return {};
    url.remove_prefix(start.size());
    constexpr std::string_view this_machine = "localhost";
    if (url.starts_with(this_machine) && url.substr(this_machine.size()).starts_with('/'))
        url.remove_prefix(this_machine.size());
    return percent_decoded(url);
}
