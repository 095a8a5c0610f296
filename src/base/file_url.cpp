#include "base/file_url.h"

#include <fmt/format.h>

#include <charconv>

static constexpr std::string_view start = "file://";

std::string file_url(const std::filesystem::path& file) {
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
    std::string name;
    for (std::size_t i = start.size(); i < url.size(); ++i) {
        unsigned char byte = 0;
        const char* digits = url.data() + i + 1;
        if (url[i] == '%' && i + 2 < url.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
            name += static_cast<char>(byte);
            i += 2;
        } else {
            name += url[i];  // a stray percent sign stands for itself
        }
    }
    return name;
}
