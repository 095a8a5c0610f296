#include "package/limits.h"

#include <fmt/format.h>

#include "base/overloaded.h"
#include "document/normalize.h"
#include "document/tree.h"

namespace {
constexpr std::uint64_t mebibyte = 1 << 20, gibibyte = 1 << 30;

std::uint64_t most_bytes(const EntryName& kind) {
    return std::visit(
        overloaded{
            [](FixedEntry entry) -> std::uint64_t {
                switch (entry) {
                    case FixedEntry::mimetype: return 128;
                    case FixedEntry::manifest: return 16 * mebibyte;
                    case FixedEntry::document: return 2 * gibibyte;
                    case FixedEntry::thumbnail: return 16 * mebibyte;
                }
                return 0;
            },
            [](const PartName&) { return 256 * mebibyte; }, [](const ChunkName&) { return 2 * gibibyte; },
            [](OtherEntry) { return 64 * mebibyte; },
            [](FolderEntry) { return UINT64_MAX; },  // its bytes are never read
        },
        kind);
}
}  // namespace

PackageResult<void> EntryLimits::add(std::string_view name, const EntryName& kind, std::uint64_t size) {
    if (size > most_bytes(kind)) return over_limit(fmt::format("{} unpacks to {} bytes", name, size));
    total_ += size;
    if (total_ > 4 * gibibyte) return over_limit(fmt::format("{} bytes unpacked", total_));
    return {};
}

Result<void> check_limits(const DocumentJson& document) {
    std::size_t objects = 0;
    walk_nodes(document.drawing.layers, {}, [&](const Node&, const Transform&) { ++objects; });
    const struct {
        Tr what;
        std::size_t count, most;
    } limits[] = {
        {tr("too many images"), document.assets.size(), 10'000},
        {tr("too many colours"), document.swatches.size(), 10'000},
        {tr("too many artboards"), document.drawing.artboards.size(), most_artboards},
        {tr("too many objects"), objects, 2'000'000},
        {tr("too many guides"), document.settings.guides.size(), 10'000},
    };
    for (const auto& limit : limits)
        if (limit.count > limit.most) return fail(limit.what);
    return {};
}
