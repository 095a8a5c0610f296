#include "document/assets.h"

#include <unordered_set>

#include "base/hash.h"
#include "base/overloaded.h"

namespace {

// Every object in it, also in clips and masks.
void visit_all(const Node& node, const std::function<void(const Node&)>& visit) {
    visit(node);
    if (node.mask) visit_all(*node.mask->node, visit);
    if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) visit_all(*group->clip, visit);
    if (const Nodes* inside = children(node))
        for (const Shared<Node>& child : *inside) visit_all(*child, visit);
}

}  // namespace

std::string asset_key(std::string_view bytes) { return to_hex(sha256(bytes)).substr(0, 32); }

std::string add_asset(Document& document, std::string mime, Shared<std::string> data) {
    std::string key = asset_key(*data);
    document.assets.try_emplace(key, Asset{std::move(mime), std::move(data)});
    return key;
}

const std::string* shown_asset(const Node& node) {
    const ImageObject* image = std::get_if<ImageObject>(&node.kind);
    if (!image) return nullptr;
    return std::visit(overloaded{
                          [](const EmbeddedSource& source) { return &source.asset; },
                          [](const LinkedSource& source) { return source.cached ? &*source.cached : nullptr; },
                      },
                      image->source);
}

void collect_assets(const Document& document, const Node& node, std::map<std::string, Shared<Asset>>& found) {
    visit_all(node, [&](const Node& inner) {
        const std::string* key = shown_asset(inner);
        const auto asset = key ? document.assets.find(*key) : document.assets.end();
        if (asset != document.assets.end()) found.insert(*asset);
    });
}

void drop_unused_assets(Document& document) {
    if (document.assets.empty()) return;
    std::unordered_set<std::string> used;
    const auto use_all = [&](const Nodes& nodes) {
        for (const Shared<Node>& node : nodes)
            visit_all(*node, [&](const Node& inner) {
                if (const std::string* key = shown_asset(inner)) used.insert(*key);
            });
    };
    use_all(document.layers);
    for (const Shared<Symbol>& symbol : document.symbols) use_all(symbol->children);
    for (const Shared<PatternDef>& pattern : document.patterns) use_all(pattern->children);
    std::erase_if(document.assets, [&](const auto& asset) { return !used.contains(asset.first); });
}
