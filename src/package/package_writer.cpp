/*
 * Turns a document into a ZIP package and puts it in the place of a file. write_document_json
 * splits the state into JSON and chunks, where a picture's bytes are named by their hash.
 * write_document_package adds the manifest, checks the whole against the limits and sends the
 * entries to a FileReplacement, whose finish comes last, so that an earlier return leaves the old
 * file as it was. What opening found but did not understand travels along in PackageExtras and is
 * written out again.
 */
#include <algorithm>
#include <span>

#include "base/clock.h"
#include "base/save_file.h"
#include "base/version.h"
#include "package/limits.h"
#include "package/package.h"
#include "package/zip.h"

namespace fs = std::filesystem;

namespace {
// Gives the unknown members that the opened file had for this part or chunk, or none if it is new.
template <class Key>
json::Object kept(const std::map<Key, json::Object>& extras, const Key& key) {
    const auto found = extras.find(key);
    return found == extras.end() ? json::Object() : found->second;
}

// The kind serves as the ending of the chunk's name. Types that all become "bin" are still told
// apart, as the document keeps the full type beside the hash.
std::string chunk_kind(std::string_view mime) {
    if (mime == "image/png") return "png";
    return mime == "image/jpeg" ? "jpg" : "bin";
}

// Packs from 256 bytes on, unless the kind is compressed by nature: a "bin" of 300 bytes is
// packed, a "jpg" of any size is stored. Kinds that chunk_kind does not give can come from opened
// packages.
ZipMethod chunk_compression(const std::string& kind, std::size_t size) {
    constexpr std::string_view packed_already[] = {
        "png", "jpg", "jpeg", "gif",  "webp", "avif", "heic", "woff", "woff2", "ogg",
        "mp3", "m4a", "aac",  "flac", "opus", "mp4",  "mov",  "zst",  "lz4",   "zip"};
    const bool packs = size > 255 && std::ranges::find(packed_already, kind) == std::end(packed_already);
    return packs ? ZipMethod::zstandard : ZipMethod::stored;
}

// The bytes are only viewed, so the texts and chunks they belong to must outlive the list.
struct Entry {
    std::string name;
    std::string_view bytes;
    ZipMethod method;
};

// Applies the rules for names and sizes before anything is written, so that a save does not leave
// a package that would be refused at the next opening.
Result<void> check_entries(std::span<const Entry> entries) {
    constexpr Tr too_large = tr("the drawing is too large");
    if (entries.size() > most_entries) return fail(too_large);
    EntryLimits limits;
    for (const Entry& entry : entries) {
        const auto kind = classify_entry_name(entry.name);
        if (!kind) return fail(kind.error());
        if (!limits.add(entry.name, *kind, entry.bytes.size())) return fail(too_large);
    }
    return {};
}
}  // namespace

PackageContents write_document_json(const DocumentState& state, const PackageExtras& extras) {
    // Starts with the chunks that came with the opened package, so those that no picture uses are
    // kept too.
    PackageContents contents{.extras = extras, .document = {}, .chunks = extras.chunks, .thumbnail = {}};
    DocumentJson& document = contents.document;
    document = {
        .drawing = state.drawing,
        .settings = *state.settings,
        .swatches = *state.swatches,
        .assets = {},
        .styles = *state.styles,
        .text_styles = *state.text_styles,
        .extra = state.extra};
    // The pictures go into chunks, so they must not stand in the drawing's JSON as well.
    document.drawing.assets = Assets();
    for (const auto& [key, asset] : *state.drawing.assets) {
        const Hash id = blake3(*asset->data);
        // Two pictures with the same bytes share one chunk but keep an entry each in the document.
        // A chunk that is already there keeps its kind, even if the picture's type suggests
        // another.
        contents.chunks.try_emplace(id, chunk_kind(asset->mime), asset->data);
        document.assets[key] = {asset->mime, id};
    }
    return contents;
}

Result<PackageManifest> build_manifest(const PackageContents& contents) {
    const PackageExtras& extras = contents.extras;
    const std::int64_t now = seconds_since_1970();
    // A file of version 5 readable from 2 keeps those numbers when the program itself writes 2 and
    // 2, while an older file is raised to what is written now.
    const FormatVersion format = extras.previous_version.value_or(written_format);
    PackageManifest manifest;
    manifest.format = "vector";
    manifest.version = std::max(format.version, written_format.version);
    manifest.min_reader = std::max(format.min_reader, written_format.min_reader);
    manifest.app_version = app_version;
    manifest.created = extras.created.value_or(now);
    manifest.modified = now;
    for (const auto& [name, part] : contents.extras.parts) {
        if (!is_part_name(name)) return fail("damaged: bad part name " + in_quotes(name));
        // The size must be that of the text the save writes, so both have to use json::native.
        manifest.parts[name] = {json::write(part, json::native).size(), kept(extras.part_extra, name)};
    }
    for (const auto& [id, chunk] : contents.chunks)
        manifest.chunks[to_hex(id)] = {chunk.kind, chunk.bytes->size(), kept(extras.chunk_extra, id)};
    if (!contents.thumbnail.empty()) manifest.thumbnail = "thumbnail.png";
    manifest.extra = extras.manifest_extra;
    return manifest;
}

Result<void> write_document_package(const fs::path& path, const PackageContents& contents, bool keep_backup,
                                    const std::function<bool()>& may_replace, const std::function<void()>& keep_copy) {
    // A place that cannot be written to is reported before the work of making the JSON.
    auto file = FileReplacement::begin(path);
    if (!file) return fail(file.error());

    if (auto fits = check_limits(contents.document); !fits) return fits;
    const auto manifest = build_manifest(contents);
    if (!manifest) return fail(manifest.error());
    const std::string manifest_text = json::write(*manifest, json::pretty);
    std::string document;
    // Uses a Writer of its own because the depth reached is known only after writing.
    json::Writer out(document, json::native);
    write(out, contents.document);
    // A journal has it one level deeper.
    if (out.deepest >= json::native.depth) return fail(tr("too many groups within one another"));
    // Holds the texts that the entries below view, so it is filled before them and lives as long.
    std::map<std::string, std::string> parts;
    for (const auto& [name, part] : contents.extras.parts) parts[name] = json::write(part, json::native);

    // The type must come first and unpacked, or opening refuses the file as no project file.
    std::vector<Entry> entries = {
        {"mimetype", "application/x-suite-vector+zip", ZipMethod::stored},
        {"manifest.json", manifest_text, ZipMethod::deflate},
        {"document.json", document, ZipMethod::deflate}};
    for (const auto& [name, text] : parts) entries.push_back({"parts/" + name + ".json", text, ZipMethod::deflate});
    for (const auto& [id, chunk] : contents.chunks)
        entries.push_back({"chunks/" + ChunkName{id, chunk.kind}.text(), *chunk.bytes,
                           chunk_compression(chunk.kind, chunk.bytes->size())});
    if (!contents.thumbnail.empty()) entries.push_back({"thumbnail.png", contents.thumbnail, ZipMethod::stored});
    for (const auto& [name, bytes] : contents.extras.preserved) entries.push_back({name, bytes, ZipMethod::deflate});

    if (auto fits = check_entries(entries); !fits) return fits;
    ZipWriter zip([&](std::string_view bytes) { return file->write(bytes); });
    for (const Entry& entry : entries)
        if (auto added = zip.add(entry.name, entry.bytes, entry.method); !added) return added;
    if (auto finished = zip.finish(); !finished) return finished;
    // The wait for the disk comes before the question below, which keeps the time between its
    // answer and the replacement short.
    if (auto flushed = file->flush(); !flushed) return flushed;
    // At risk means that the old file would be written into rather than replaced, so the caller
    // may keep its content first.
    if (keep_copy && file->is_at_risk()) keep_copy();
    constexpr const char* changed = "the file has changed meanwhile";
    if (may_replace && !may_replace()) return fail(changed);
    if (keep_backup) {
        if (auto kept = file->keep_backup(); !kept) return kept;
        if (may_replace && !may_replace()) return fail(changed);  // the copy takes its time as well
    }
    return file->finish();
}
