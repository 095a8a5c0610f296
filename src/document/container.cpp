#include "document/container.h"

using json::always;
using json::keep;
using json::Member;
using json::Record;
using json::required;
using json::sparse;

namespace {

bool read_chunk_id(json::Reader& in, Hash& id) {
    std::string_view text;
    if (!in.text(text)) return false;
    const auto hash = hash_from_hex(text);
    if (!hash) return in.fail("not a chunk id");
    id = *hash;
    return true;
}
void write_chunk_id(json::Writer& out, const Hash& id) { out.text(to_hex(id)); }

constexpr std::size_t most_styles = 1000;

// Text styles are found by their ids.
bool read_text_styles(json::Reader& in, std::vector<TextStyle>& styles) {
    if (!json::read_readable(in, styles, most_styles)) return false;
    std::erase_if(styles, [](const TextStyle& style) { return style.id.empty() || style.id.size() > 200; });
    return true;
}

}  // namespace

const Record& AssetJson::record() {
    static constexpr Member members[] = {
        required<&AssetJson::mime>("mime"),
        json::in_form<&AssetJson::chunk, read_chunk_id, write_chunk_id>(required<&AssetJson::chunk>("chunk"))};
    static constexpr Record record{"struct AssetJson", members};
    return record;
}

const Record& DocumentJson::record() {
    using D = DocumentJson;
    static constexpr Member members[] = {
        required<&D::drawing>("drawing"),
        always<&D::settings>("settings"),
        always<&D::swatches>("swatches"),
        always<&D::assets>("assets"),
        json::readable<&D::styles, most_styles>("styles"),
        json::in_form<&D::text_styles, read_text_styles, json::write_list<std::vector<TextStyle>>>(
            sparse<&D::text_styles>("textStyles"))};
    static constexpr Record record = keep<&D::extra>({"struct DocumentJson", members});
    return record;
}

const Record& PartInfo::record() {
    static constexpr Member members[] = {required<&PartInfo::size>("size")};
    static constexpr Record record = keep<&PartInfo::extra>({"struct PartInfo", members});
    return record;
}

const Record& ChunkInfo::record() {
    static constexpr Member members[] = {required<&ChunkInfo::kind>("kind"), required<&ChunkInfo::size>("size")};
    static constexpr Record record = keep<&ChunkInfo::extra>({"struct ChunkInfo", members});
    return record;
}

const Record& PackageManifest::record() {
    using M = PackageManifest;
    static constexpr Member members[] = {
        required<&M::format>("format"),
        required<&M::version>("version"),
        required<&M::min_reader>("min_reader"),
        required<&M::app_version>("app_version"),
        required<&M::created>("created"),
        required<&M::modified>("modified"),
        always<&M::parts>("parts"),
        always<&M::chunks>("chunks"),
        sparse<&M::thumbnail>("thumbnail")};
    static constexpr Record record = keep<&M::extra>({"struct Manifest", members});
    return record;
}
