#include "formats/pdf/file.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

#include "base/numbers.h"
#include "formats/pdf/filters.h"
#include "package/package_error.h"

namespace {

// The digits that end before a place, behind white space; moves to their start.
std::optional<std::uint64_t> number_before(std::string_view bytes, std::size_t& at) {
    while (at != 0 && is_pdf_white(bytes[at - 1])) --at;
    const std::size_t end = at;
    while (at != 0 && is_digit(bytes[at - 1])) --at;
    if (at == end || end - at > 18) return {};
    std::uint64_t value = 0;
    for (std::size_t i = at; i != end; ++i) value = value * 10 + (bytes[i] - '0');
    return value;
}

std::optional<std::array<double, 4>> page_box(PdfFile& file, const PdfObject& value) {
    const PdfArray* elements = value.array();
    if (!elements) return {};
    std::vector<double> n;
    for (const PdfObject& element : *elements)
        if (const auto number = file.resolved(element).number()) n.push_back(*number);
    if (n.size() != 4) return {};
    const std::array box{std::min(n[0], n[2]), std::min(n[1], n[3]), std::max(n[0], n[2]), std::max(n[1], n[3])};
    const double width = box[2] - box[0], height = box[3] - box[1];
    return width >= 1 && height >= 1 && width < 1e6 && height < 1e6 ? std::optional(box) : std::nullopt;
}

}  // namespace

Result<std::unique_ptr<PdfFile>> PdfFile::open(std::string_view bytes) {
    if (!bytes.substr(0, 1024).contains("%PDF-")) return fail(document_error::damaged);
    std::unique_ptr<PdfFile> file(new PdfFile(bytes));
    file->find_objects();
    if (auto found = file->find_root(); !found) return fail(found.error());
    file->unpack_objects();
    return file;
}

void PdfFile::find_objects() {
    std::size_t last = 0;
    for (std::size_t at = 0; (at = bytes_.find("obj", at)) != bytes_.npos;) {
        std::size_t digits = at;
        const std::size_t behind = at += 3;
        if (digits == 0 || !is_pdf_white(bytes_[digits - 1])) continue;
        if (behind < bytes_.size() && !is_pdf_white(bytes_[behind]) && !is_pdf_delimiter(bytes_[behind])) continue;
        if (!number_before(bytes_, digits)) continue;
        const auto number = number_before(bytes_, digits);
        if (!number || *number >= std::numeric_limits<std::uint32_t>::max()) continue;
        if (places_.size() == most_objects_) {
            is_cut_short = true;
            break;
        }
        places_.insert_or_assign(static_cast<std::uint32_t>(*number), Place{behind, {}, behind});
        last = behind;
    }
    const std::string_view rest = bytes_.substr(last);
    has_end = rest.contains("trailer") || rest.contains("startxref") || rest.contains("%%EOF");
}

Result<void> PdfFile::find_root() {
    std::vector<std::pair<std::size_t, std::uint32_t>> in_order;
    for (const auto& [number, place] : places_) in_order.emplace_back(place.offset, number);
    std::ranges::sort(in_order);

    bool encrypted = false;
    std::size_t root_at = 0;
    const auto read_trailer = [&](const PdfDictionary& trailer, std::size_t at) {
        const PdfObject* encryption = trailer.find("Encrypt");
        encrypted |= encryption && (encryption->dictionary() || std::holds_alternative<PdfReference>(*encryption));
        const PdfObject* root = trailer.find("Root");
        if (const auto* reference = root ? std::get_if<PdfReference>(root) : nullptr; reference && at >= root_at) {
            root_ = reference->object;
            root_at = at;
        }
    };
    for (const auto& [offset, number] : in_order) {
        const auto object = load(places_.at(number));
        const PdfDictionary* dictionary = object ? object->dictionary() : nullptr;
        if (!dictionary) continue;
        const bool stream = std::holds_alternative<PdfStream>(*object);
        if (stream && dictionary->names("Type", "ObjStm")) object_streams_.emplace_back(offset, number);
        if (stream && dictionary->names("Type", "XRef")) read_trailer(*dictionary, offset);
        if (stream && dictionary->names("Type", "EmbeddedFile")) embedded_.push_back(std::get<PdfStream>(*object));
        if (!stream && dictionary->names("Type", "Catalog")) catalogs_.push_back(number);
    }
    for (std::size_t at = 0; (at = bytes_.find("trailer", at)) != bytes_.npos;) {
        PdfLexer lexer(bytes_, at += 7);
        const auto trailer = lexer.object();
        if (!spend(lexer.at() - at - lexer.skipped())) break;
        if (trailer && trailer->dictionary()) read_trailer(*trailer->dictionary(), at);
        at = std::max(at, lexer.at());
    }
    if (encrypted) return fail(document_error::password);
    return {};
}

void PdfFile::unpack_objects() {
    for (const auto& [offset, number] : object_streams_) {
        const auto object = load(places_.at(number));
        const auto* stream = object ? std::get_if<PdfStream>(&*object) : nullptr;
        if (!stream) continue;
        const double count = std::clamp(get(*stream->dictionary, "N").number().value_or(0), 0.0, 1e5);
        const double first = std::clamp(get(*stream->dictionary, "First").number().value_or(0), 0.0, 1e9);
        const auto decoded = decode(*stream);
        if (!decoded) continue;
        const auto data = std::make_shared<const std::string>(*decoded);
        PdfLexer lexer(*data);
        for (int i = 0; i < count; ++i) {
            const auto name = lexer.object(), place = lexer.object();
            if (!name || !place || !name->number() || !place->number() || places_.size() >= 2 * most_objects_) break;
            const double at = first + std::max(*place->number(), 0.0);
            if (at > static_cast<double>(data->size())) continue;
            // Of several objects with one number, the last in the file counts.
            Place& known = places_[pdf_reference_to(*name->number()).object];
            if (known.order > offset) continue;
            known = {static_cast<std::size_t>(at), data, offset};
            const auto inner = load(known);
            if (inner && inner->dictionary() && inner->dictionary()->names("Type", "Catalog"))
                catalogs_.push_back(pdf_reference_to(*name->number()).object);
        }
    }
}

std::optional<PdfObject> PdfFile::load(const Place& place) {
    if (!spend(0)) return {};
    PdfLexer lexer(place.from ? std::string_view(*place.from) : bytes_, place.offset);
    auto object = lexer.object_or_reference();
    spend(lexer.at() - place.offset - std::min(lexer.skipped(), lexer.at() - place.offset));
    return object;
}

const PdfObject* PdfFile::object(std::uint32_t number) {
    const auto known = known_.find(number);
    if (known != known_.end()) return known->second ? &*known->second : nullptr;
    const auto place = places_.find(number);
    if (place == places_.end()) return nullptr;
    const auto& loaded = known_.emplace(number, load(place->second)).first->second;
    return loaded ? &*loaded : nullptr;
}

PdfObject PdfFile::resolved(const PdfObject& value) {
    const PdfObject* at = &value;
    for (int hops = 0; at && hops != 10; ++hops) {
        const auto* reference = std::get_if<PdfReference>(at);
        if (!reference) return *at;
        at = object(reference->object);
    }
    return {};
}
PdfObject PdfFile::get(const PdfDictionary& dictionary, std::string_view key) {
    const PdfObject* value = dictionary.find(key);
    return value ? resolved(*value) : PdfObject();
}

std::vector<PdfFilter> PdfFile::filters_of(const PdfStream& stream) {
    std::vector<PdfFilter> filters;
    const PdfObject names = get(*stream.dictionary, "Filter"), settings = get(*stream.dictionary, "DecodeParms");
    const auto add = [&](const PdfObject& name, const PdfObject& setting) {
        if (!name.name()) return;
        PdfFilter filter{*name.name()};
        if (const PdfDictionary* own = setting.dictionary()) {
            const auto number = [&](const char* key, int otherwise) {
                return static_cast<int>(std::clamp(get(*own, key).number().value_or(otherwise), 0.0, 1e6));
            };
            filter.predictor = number("Predictor", 1);
            filter.colors = number("Colors", 1);
            filter.bits = number("BitsPerComponent", 8);
            filter.columns = number("Columns", 1);
            filter.early = number("EarlyChange", 1);
        }
        filters.push_back(std::move(filter));
    };
    if (const PdfArray* all = names.array()) {
        for (std::size_t i = 0; i != all->size(); ++i) {
            const PdfArray* each = settings.array();
            add(resolved((*all)[i]), each && i < each->size() ? resolved((*each)[i]) : PdfObject());
        }
    } else {
        add(names, settings);
    }
    return filters;
}

std::optional<std::string> PdfFile::decode(const PdfStream& stream) {
    const std::size_t most = std::max<std::size_t>(64 << 20, 10 * stream.data.size());
    auto decoded = apply_pdf_filters(stream.data, filters_of(stream), std::min(to_decode_, most));
    if (decoded) to_decode_ -= decoded->size();
    return decoded;
}

std::unique_ptr<PdfBytes> PdfFile::open(const PdfStream& stream, std::size_t size) {
    constexpr std::size_t tightest_packing = 1032;  // of pictures in one color
    if (size / tightest_packing > stream.data.size() || size > to_read_) return nullptr;
    to_read_ -= size;
    return open_pdf_filters(stream.data, filters_of(stream), to_decode_);
}

// ---- Pages

struct PdfFile::PageWalk {
    std::vector<PdfPage> pages;
    std::set<std::uint32_t> open;  // inner nodes that were entered
    int visited = 0;
};

bool PdfFile::hides(std::uint32_t layer) {
    if (!hidden_layers_) {
        hidden_layers_.emplace();
        const PdfObject catalog = root_ ? resolved(PdfReference{*root_}) : PdfObject();
        const PdfObject layers = catalog.dictionary() ? get(*catalog.dictionary(), "OCProperties") : PdfObject();
        const PdfObject usual = layers.dictionary() ? get(*layers.dictionary(), "D") : PdfObject();
        const PdfObject off = usual.dictionary() ? get(*usual.dictionary(), "OFF") : PdfObject();
        if (off.array())
            for (const PdfObject& each : *off.array())
                if (const auto* reference = std::get_if<PdfReference>(&each)) hidden_layers_->insert(reference->object);
    }
    return hidden_layers_->contains(layer);
}

std::vector<PdfPage> PdfFile::pages() {
    PageWalk walk;
    std::vector<std::uint32_t> candidates(catalogs_);
    if (root_) candidates.push_back(*root_);
    for (; !candidates.empty(); candidates.pop_back()) {
        const PdfObject* catalog = object(candidates.back());
        if (!catalog || !catalog->dictionary() || !catalog->dictionary()->names("Type", "Catalog")) continue;
        if (const PdfObject* tree = catalog->dictionary()->find("Pages"))
            collect_pages(*tree, {{}, std::make_shared<PdfDictionary>()}, 0, walk);
        break;
    }
    return std::move(walk.pages);
}

void PdfFile::collect_pages(const PdfObject& node, PdfPage page, int depth, PageWalk& walk) {
    constexpr std::size_t most_pages = 100, most_kids = 10'000;
    constexpr int most_visited = 100'000, deepest = 32;
    is_cut_short |= walk.pages.size() == most_pages;
    if (depth > deepest || walk.pages.size() == most_pages || walk.visited == most_visited) return;
    ++walk.visited;
    const PdfObject found = resolved(node);
    if (const auto* own = std::get_if<std::shared_ptr<const PdfDictionary>>(&found))
        page.dictionary = *own;
    else if (const auto* stream = std::get_if<PdfStream>(&found))
        page.dictionary = stream->dictionary;
    else
        return;

    const PdfObject resources = get(*page.dictionary, "Resources");
    if (const auto* own = std::get_if<std::shared_ptr<const PdfDictionary>>(&resources)) page.resources = *own;
    const auto media = page_box(*this, get(*page.dictionary, "MediaBox"));
    auto box = page_box(*this, get(*page.dictionary, "CropBox"));
    if (media) page.sheet = *media;
    if (box) {  // nothing shows beyond the sheet
        const auto [x0, y0, x1, y1] = page.sheet;
        const std::array inside{
            std::max((*box)[0], x0), std::max((*box)[1], y0), std::min((*box)[2], x1), std::min((*box)[3], y1)};
        if (inside[0] < inside[2] && inside[1] < inside[3]) box = inside;
    } else {
        box = media;
    }
    if (box) {
        page.x0 = (*box)[0];
        page.y0 = (*box)[1];
        page.x1 = (*box)[2];
        page.y1 = (*box)[3];
    }
    page.trim = page_box(*this, get(*page.dictionary, "TrimBox"));
    page.bleed = page_box(*this, get(*page.dictionary, "BleedBox"));

    if (const auto degrees = get(*page.dictionary, "Rotate").number())
        page.turns = (static_cast<int>(std::lround(std::fmod(*degrees, 360) / 90)) + 4) % 4;

    const PdfObject kids = get(*page.dictionary, "Kids");
    if (!kids.array()) {
        if (!page.dictionary->names("Type", "Pages")) walk.pages.push_back(page);
        return;
    }
    if (const auto* reference = std::get_if<PdfReference>(&node))
        if (!walk.open.insert(reference->object).second) return;
    for (std::size_t i = 0; i != std::min(kids.array()->size(), most_kids); ++i)
        collect_pages((*kids.array())[i], page, depth + 1, walk);
}
