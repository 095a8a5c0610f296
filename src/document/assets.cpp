#include "document/assets.h"

#include <unordered_set>

#include "base/hash.h"
#include "base/overloaded.h"

std::string asset_key(std::string_view bytes) { return to_hex(sha256(bytes)).substr(0, 32); }

std::string add_asset(Document& document, std::string mime, Shared<std::string> data) {
    std::string key = asset_key(*data);
    if (!document.assets->contains(key)) document.assets.edit().emplace(key, Asset{std::move(mime), std::move(data)});
    return key;
}

const std::string* shown_asset(const Node& node) {
    const ImageObject* image = std::get_if<ImageObject>(&node.kind);
    if (!image) return nullptr;
    return std::visit(
        overloaded{
            [](const EmbeddedSource& source) { return &source.asset; },
            [](const LinkedSource& source) { return source.cached ? &*source.cached : nullptr; },
        },
        image->source);
}

void drop_unused_assets(Document& document) {
    if (document.assets->empty()) return;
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
    const auto is_unused = [&](const auto& asset) { return !used.contains(asset.first); };
    if (std::ranges::any_of(*document.assets, is_unused)) std::erase_if(document.assets.edit(), is_unused);
}

std::map<std::string, std::string> rekey_assets(Assets& assets) {
    std::map<std::string, std::string> new_keys;
    for (const auto& [key, asset] : assets)
        if (std::string own = asset_key(*asset->data); own != key) new_keys.emplace(key, std::move(own));
    if (new_keys.empty()) return new_keys;
    for (auto& [key, asset] : std::exchange(assets, {})) {
        const auto renamed = new_keys.find(key);
        assets.emplace(renamed == new_keys.end() ? key : renamed->second, asset);
    }
    return new_keys;
}

void rename_assets(Node& node, const std::map<std::string, std::string>& new_keys) {
    edit_all(node, [&](Node& inner) {
        const std::string* key = shown_asset(inner);
        const auto renamed = key ? new_keys.find(*key) : new_keys.end();
        if (renamed == new_keys.end()) return;
        std::visit(
            overloaded{
                [&](EmbeddedSource& source) { source.asset = renamed->second; },
                [&](LinkedSource& source) { source.cached = renamed->second; },
            },
            std::get<ImageObject>(inner.kind).source);
    });
}
