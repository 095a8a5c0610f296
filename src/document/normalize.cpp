#include "document/normalize.h"

#include "document/assets.h"
#include "document/bounds.h"
#include "document/create.h"
#include "document/nesting.h"
#include "geometry/path.h"

namespace {

constexpr std::size_t most_artboards = 1000, longest_link = 4096;
constexpr double smallest_artboard = 0.001;

template <class Definition>
void edit_definitions(List<Definition>& definitions, const std::function<void(Node&)>& edit) {
    definitions.edit_each([&](Definition& definition) { definition.children.edit_each(edit); });
}

void rekey(Document& document) {
    const auto new_keys = rekey_assets(document.assets.edit());
    if (new_keys.empty()) return;
    const auto rename = [&](Node& node) { rename_assets(node, new_keys); };
    document.layers.edit_each(rename);
    edit_definitions(document.symbols, rename);
    edit_definitions(document.patterns, rename);
}

void drop_long_links(Document& document) {
    const auto drop = [](Node& node) {
        edit_all(node, [](Node& inner) {
            ImageObject* image = std::get_if<ImageObject>(&inner.kind);
            LinkedSource* link = image ? std::get_if<LinkedSource>(&image->source) : nullptr;
            if (link && link->path.size() > longest_link) link->path.clear();
        });
    };
    document.layers.edit_each(drop);
    edit_definitions(document.symbols, drop);
}

bool is_usable(const Rect& rect) {
    for (const double coordinate : {rect.x0, rect.y0, rect.x1, rect.y1})
        if (!(std::abs(coordinate) <= largest_coordinate)) return false;
    return std::abs(rect.width()) >= smallest_artboard && std::abs(rect.height()) >= smallest_artboard;
}

void mend_artboards(Document& document) {
    std::erase_if(document.artboards, [](const Artboard& artboard) { return !is_usable(artboard.rect); });
    if (document.artboards.size() > most_artboards) document.artboards.resize(most_artboards);
    if (!document.artboards.empty()) return;
    Artboard artboard = new_default_document().artboards.front();
    const auto content = visible_bounds(document, Extent::geometric);
    if (content && is_usable(*content)) artboard.rect = *content;
    document.artboards.push_back(artboard);
}

void free_next_id(Document& document) {
    Id largest = 0;
    walk_nodes(document.layers, {}, [&](const Node& node, const Transform&) { largest = std::max(largest, node.id); });
    if (largest >= document.next_id) document.next_id = std::max(largest, largest + 1);  // the largest of all stays
}

}  // namespace

void normalize(Document& document) {
    rekey(document);
    drop_long_links(document);
    merge_deep_groups(document);
    mend_artboards(document);
    free_next_id(document);
}
