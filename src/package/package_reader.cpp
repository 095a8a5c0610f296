#include <fmt/format.h>

#include <algorithm>
#include <unordered_set>

#include "base/overloaded.h"
#include "package/limits.h"
#include "package/package.h"
#include "package/zip.h"

namespace {
std::unexpected<PackageError> not_a_project() {
    return std::unexpected(PackageError{PackageError::not_a_project, "not a project file"});
}
std::unexpected<PackageError> other_format(std::string_view found) {
    return std::unexpected(PackageError{
        PackageError::other_format,
        fmt::format("a project file of {}, not {}", in_quotes(found), in_quotes("vector"))});
}

// Entries by what their names say.
struct Entries {
    std::optional<std::string> mimetype, manifest, document;
    std::map<std::string, std::string> parts;
    std::map<Hash, Chunk> chunks;
    std::map<std::string, std::string> others;

    void add(const std::string& name, const EntryName& kind, std::string bytes) {
        std::visit(
            overloaded{
                [&](FixedEntry fixed) {
                    switch (fixed) {
                        case FixedEntry::mimetype: mimetype = std::move(bytes); break;
                        case FixedEntry::manifest: manifest = std::move(bytes); break;
                        case FixedEntry::document: document = std::move(bytes); break;
                        case FixedEntry::thumbnail: break;  // each save renders it anew
                    }
                },
                [&](const PartName& part) { parts[part.name] = std::move(bytes); },
                [&](const ChunkName& chunk) {
                    chunks[chunk.id] = {chunk.kind, std::move(bytes)};
                },
                [&](OtherEntry) { others[name] = std::move(bytes); },
                [](FolderEntry) {},
            },
            kind);
    }
};

PackageResult<Entries> read_entries(const std::filesystem::path& path) {
    auto file = InputFile::open(path);
    if (!file) return std::unexpected(PackageError{PackageError::io, file.error().message});
    const auto zip = ZipReader::open(std::move(*file));
    if (!zip || zip->entries().empty()) return not_a_project();
    if (zip->entries().size() > most_entries) return over_limit(fmt::format("{} entries", zip->entries().size()));
    const ZipEntry& first = zip->entries().front();
    if (first.name != "mimetype" || first.method != ZipMethod::stored) return not_a_project();

    Entries entries;
    EntryLimits limits;
    std::unordered_set<std::string_view> seen;
    for (const ZipEntry& entry : zip->entries()) {
        const auto kind = classify_entry_name(entry.name);
        if (!kind) return damaged(kind.error().message);
        if (!seen.insert(entry.name).second) return damaged(entry.name + " twice");
        if (std::holds_alternative<FolderEntry>(*kind)) continue;
        if (auto fits = limits.add(entry.name, *kind, entry.size); !fits) return std::unexpected(fits.error());
        if (entry.packing() > tightest_packing)
            return over_limit(fmt::format("{} is packed {} to 1", entry.name, entry.packing()));
        auto bytes = zip->read(entry);
        if (!bytes) return damaged(entry.name + " " + bytes.error().message);
        entries.add(entry.name, *kind, std::move(*bytes));
    }
    return entries;
}

template <class T>
PackageResult<T> parse(const std::string& text, const std::string& what, const json::Form& form) {
    auto value = json::read<T>(text, form);
    if (!value) return damaged(what + ": " + value.error().text());
    return std::move(*value);
}

PackageResult<void> check_mimetype(const std::optional<std::string>& mimetype) {
    constexpr std::string_view before = "application/x-suite-", behind = "+zip";
    if (!mimetype || mimetype->size() < before.size() + behind.size() || !mimetype->starts_with(before) ||
        !mimetype->ends_with(behind))
        return not_a_project();
    const std::string_view format =
        std::string_view(*mimetype).substr(before.size(), mimetype->size() - before.size() - behind.size());
    if (format != "vector") return other_format(format);
    return {};
}

PackageResult<void> check_format(const PackageManifest& manifest) {
    if (manifest.format != "vector") return other_format(manifest.format);
    if (manifest.min_reader == 0 || manifest.min_reader > manifest.version)
        return damaged(fmt::format("version {} readable from {}", manifest.version, manifest.min_reader));
    if (manifest.min_reader > written_format.version)
        return std::unexpected(
            PackageError{PackageError::too_new, fmt::format("needs a newer version (format {})", manifest.min_reader)});
    return {};
}

// The first format held the bare drawing, with its pictures inside.
PackageResult<DocumentJson> read_first_format(const std::string& text, std::map<Hash, Chunk>& pictures) {
    auto drawing = json::read<Document>(text, json::native);
    std::string problem = drawing ? "" : drawing.error().text();
    if (drawing && drawing->assets->size() > 10'000) problem = "too many images";
    if (!problem.empty())
        return std::unexpected(
            PackageError{PackageError::upgrade_failed, "could not upgrade from format 1: " + problem});
    PackageContents contents = write_document_json(DocumentState(std::move(*drawing)), {});
    pictures = std::move(contents.chunks);
    return std::move(contents.document);
}
}  // namespace

PackageResult<PackageContents> check_package(
    PackageManifest manifest, DocumentJson document, std::map<std::string, json::Value> parts,
    const std::map<Hash, Chunk>& chunks) {
    if (auto fine = check_format(manifest); !fine) return std::unexpected(fine.error());
    PackageContents contents;
    contents.document = std::move(document);
    PackageExtras& extras = contents.extras;
    for (auto& [name, info] : manifest.parts) {
        const auto part = parts.find(name);
        if (part == parts.end()) return damaged("part " + in_quotes(name) + " is missing");
        extras.parts[name] = std::move(part->second);
        if (!info.extra.members.empty()) extras.part_extra[name] = std::move(info.extra);
    }
    for (auto& [key, info] : manifest.chunks) {
        const auto id = hash_from_hex(key);
        if (!id) return damaged("chunk id " + in_quotes(key));
        const auto chunk = chunks.find(*id);
        if (chunk == chunks.end()) return damaged("chunk " + key + " is missing");
        const auto& [kind, bytes] = chunk->second;
        if (kind != info.kind || bytes->size() != info.size)
            return damaged("chunk " + key + " is not what the manifest says");
        if (blake3(*bytes) != *id) return damaged("chunk " + key + " does not match its content");
        contents.chunks[*id] = chunk->second;
        if (!info.extra.members.empty()) extras.chunk_extra[*id] = std::move(info.extra);
    }
    extras.created = manifest.created;
    extras.manifest_extra = std::move(manifest.extra);
    if (manifest.version > written_format.version)
        extras.previous_version = FormatVersion{manifest.version, manifest.min_reader};
    return contents;
}

PackageResult<PackageContents> read_package(const std::filesystem::path& path) {
    auto entries = read_entries(path);
    if (!entries) return std::unexpected(entries.error());
    if (auto fine = check_mimetype(entries->mimetype); !fine) return std::unexpected(fine.error());
    if (!entries->manifest) return damaged("no manifest");
    auto manifest = parse<PackageManifest>(*entries->manifest, "manifest", json::compact);
    if (!manifest) return std::unexpected(manifest.error());
    // Before the rest is read: a newer program's may look otherwise.
    if (auto fine = check_format(*manifest); !fine) return std::unexpected(fine.error());
    if (!entries->document) return damaged("no document");

    std::map<Hash, Chunk> pictures;
    PackageResult<DocumentJson> document;
    if (manifest->version == 1)
        document = read_first_format(*entries->document, pictures);
    else
        document = parse<DocumentJson>(*entries->document, "document", json::native);
    if (!document) return std::unexpected(document.error());

    std::map<std::string, json::Value> parts;
    for (const auto& [name, info] : manifest->parts) {
        const auto text = entries->parts.find(name);
        if (text == entries->parts.end()) continue;
        auto part = parse<json::Value>(text->second, "part " + in_quotes(name), json::native);
        if (!part) return std::unexpected(part.error());
        parts[name] = std::move(*part);
    }
    auto contents = check_package(std::move(*manifest), std::move(*document), std::move(parts), entries->chunks);
    if (contents) {
        contents->chunks.merge(pictures);
        contents->extras.preserved = std::move(entries->others);
    }
    return contents;
}

std::string read_package_thumbnail(const std::filesystem::path& path) {
    auto file = InputFile::open(path);
    const auto zip = file ? ZipReader::open(std::move(*file)) : fail(file.error());
    if (!zip) return {};
    const auto entry = std::ranges::find(zip->entries(), "thumbnail.png", &ZipEntry::name);
    EntryLimits limits;
    if (entry == zip->entries().end() || !limits.add(entry->name, FixedEntry::thumbnail, entry->size)) return {};
    return zip->read(*entry).value_or("");
}
