// A drawing as a file: one archive that holds the drawing, its pictures, and whatever newer programs put in.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "base/hash.h"
#include "document/container.h"
#include "package/package_error.h"

struct Chunk {
    std::string kind;  // the file ending: "png", "jpg", "bin"
    Shared<std::string> bytes;
};

struct FormatVersion {
    std::uint32_t version = 2, min_reader = 2;
};
inline constexpr FormatVersion written_format;  // and the newest that can be read

// What a file held that this program does not use, and writes back.
struct PackageExtras {
    std::optional<std::int64_t> created;            // seconds since 1970
    std::optional<FormatVersion> previous_version;  // of a file in a newer format
    json::Object manifest_extra;
    std::map<std::string, json::Value> parts;
    std::map<std::string, json::Object> part_extra;
    std::map<Hash, Chunk> chunks;  // that none of the drawing's pictures uses
    std::map<Hash, json::Object> chunk_extra;
    std::map<std::string, std::string> preserved;  // whole entries, by name
};

struct PackageContents {
    PackageExtras extras;
    DocumentJson document;
    std::map<Hash, Chunk> chunks;
    std::string thumbnail;  // a PNG; none when empty
};

// The drawing's pictures become chunks. Copies nothing large, but reads all pictures: a task for the background.
PackageContents write_document_json(const DocumentState& state, const PackageExtras& extras);

// Replaces the file, or leaves it whole and says why. The caller renders the thumbnail. Large drawings take their time,
// so `may_replace` is asked once all is written. `keep_copy` is called where a crash would leave half a file.
Result<void> write_document_package(
    const std::filesystem::path& path, const PackageContents& contents, bool keep_backup,
    const std::function<bool()>& may_replace = {}, const std::function<void()>& keep_copy = {});
PackageResult<PackageContents> read_package(const std::filesystem::path& path);
// The PNG alone; empty where there is none.
std::string read_package_thumbnail(const std::filesystem::path& path);

// What archives and journals share.
Result<PackageManifest> build_manifest(const PackageContents& contents);
PackageResult<PackageContents> check_package(
    PackageManifest manifest, DocumentJson document, std::map<std::string, json::Value> parts,
    const std::map<Hash, Chunk>& chunks);
