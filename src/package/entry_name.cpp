#include "package/entry_name.h"

#include <fmt/format.h>

#include <algorithm>

namespace {
bool is_lower_or_digit(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

// Names that unpack below the folder they are meant for, on every system.
bool is_safe_path(std::string_view name) {
    if (name.empty() || name.size() > 200 || name.front() == '/') return false;
    if (!std::ranges::all_of(name, [](char c) { return c >= '!' && c <= '~' && c != ':' && c != '\\'; })) return false;
    if (name.back() == '/') name.remove_suffix(1);
    while (true) {
        const std::size_t end = name.find('/');
        const std::string_view piece = name.substr(0, end);
        if (piece.empty() || piece == "." || piece == "..") return false;
        if (end == name.npos) return true;
        name.remove_prefix(end + 1);
    }
}

Result<EntryName> classify_chunk(std::string_view name, std::string_view entry) {
    const std::size_t dot = name.find('.');
    const auto id = hash_from_hex(name.substr(0, dot));
    if (dot == name.npos || !id) return fail("chunk name " + in_quotes(entry));
    const std::string_view kind = name.substr(dot + 1);
    if (kind.empty() || kind.size() > 16 || !std::ranges::all_of(kind, is_lower_or_digit))
        return fail("bad chunk kind " + in_quotes(kind));
    return ChunkName{*id, std::string(kind)};
}
}  // namespace

Result<EntryName> classify_entry_name(std::string_view name) {
    constexpr std::string_view fixed[] = {"mimetype", "manifest.json", "document.json", "thumbnail.png"};
    if (const auto* found = std::ranges::find(fixed, name); found != std::end(fixed))
        return static_cast<FixedEntry>(found - fixed);
    if (!is_safe_path(name)) return fail("entry name " + in_quotes(name));
    if (name.ends_with('/')) return FolderEntry{};
    if (constexpr std::string_view parts = "parts/", json = ".json"; name.starts_with(parts)) {
        const std::string_view part = name.substr(parts.size());
        if (!part.ends_with(json) || !is_part_name(part.substr(0, part.size() - json.size())))
            return fail("part name " + in_quotes(name));
        return PartName{std::string(part.substr(0, part.size() - json.size()))};
    }
    if (constexpr std::string_view chunks = "chunks/"; name.starts_with(chunks))
        return classify_chunk(name.substr(chunks.size()), name);
    return OtherEntry{};
}

bool is_part_name(std::string_view name) {
    return !name.empty() && name.size() <= 64 &&
           std::ranges::all_of(name, [](char c) { return is_lower_or_digit(c) || c == '_' || c == '-'; });
}

std::string in_quotes(std::string_view text) { return fmt::format("{:?}", text); }
