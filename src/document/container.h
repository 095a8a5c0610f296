// What a file of ours holds: the drawing with all that belongs to it, and the list of the file's parts.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/hash.h"
#include "document/state.h"

// Points to the chunk with a picture's bytes.
struct AssetJson {
    std::string mime;
    Hash chunk{};

    bool operator==(const AssetJson&) const = default;
    static const json::Record& record();
};

// document.json. The drawing has no pictures of its own here: they stand in `assets`.
struct DocumentJson {
    Document drawing;
    DocumentSettings settings;
    std::vector<Swatch> swatches;
    std::map<std::string, AssetJson> assets;
    // Those that cannot be read are left out, and so are all behind the first thousand.
    std::vector<GraphicStyle> styles;
    std::vector<TextStyle> text_styles;
    json::Object extra;

    bool operator==(const DocumentJson&) const = default;
    static const json::Record& record();
};

struct PartInfo {
    std::uint64_t size = 0;
    json::Object extra;

    bool operator==(const PartInfo&) const = default;
    static const json::Record& record();
};

struct ChunkInfo {
    std::string kind;  // also its file ending
    std::uint64_t size = 0;
    json::Object extra;

    bool operator==(const ChunkInfo&) const = default;
    static const json::Record& record();
};

// manifest.json
struct PackageManifest {
    std::string format;
    std::uint32_t version = 0, min_reader = 0;
    std::string app_version;
    std::int64_t created = 0, modified = 0;  // seconds since 1970
    std::map<std::string, PartInfo> parts;
    std::map<std::string, ChunkInfo> chunks;
    std::optional<std::string> thumbnail;  // the name of its entry
    json::Object extra;

    bool operator==(const PackageManifest&) const = default;
    static const json::Record& record();
};
