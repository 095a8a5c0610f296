// What the names of a package's entries say.
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "base/hash.h"
#include "base/result.h"

// A picture or another embedded file, named by its content.
struct ChunkName {
    Hash id{};
    std::string kind;  // the file ending: "png", "jpg", "bin"

    auto operator<=>(const ChunkName&) const = default;
    std::string text() const { return to_hex(id) + "." + kind; }
};
struct PartName {
    std::string name;
};
enum class FixedEntry : std::uint8_t { mimetype, manifest, document, thumbnail };
struct FolderEntry {};
struct OtherEntry {};  // kept as it is

using EntryName = std::variant<FixedEntry, PartName, ChunkName, OtherEntry, FolderEntry>;

// Fails for names that no package may hold.
Result<EntryName> classify_entry_name(std::string_view name);
bool is_part_name(std::string_view name);

std::string in_quotes(std::string_view text);  // with escapes, for reports
