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

using Keys = std::unordered_set<std::string>;
static void take_out_shown(Keys& keys, const Nodes& nodes);

// Takes out what the object shows, and looks no further once nothing is left.
static void take_out_shown(Keys& keys, const Node& node) {
    if (keys.empty()) return;
    if (const std::string* key = shown_asset(node)) keys.erase(*key);
    if (node.mask) take_out_shown(keys, *node.mask->node);
    if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) take_out_shown(keys, *group->clip);
    if (const Nodes* inside = children(node)) take_out_shown(keys, *inside);
}
static void take_out_shown(Keys& keys, const Nodes& nodes) {
    for (const Shared<Node>& node : nodes) take_out_shown(keys, *node);
}

void drop_unused_assets(Document& document) {
    Keys unused;
    for (const auto& [key, asset] : *document.assets) unused.insert(key);
    take_out_shown(unused, document.layers);
    for (const Shared<Symbol>& symbol : document.symbols) take_out_shown(unused, symbol->children);
    for (const Shared<PatternDef>& pattern : document.patterns) take_out_shown(unused, pattern->children);
    if (!unused.empty())
        std::erase_if(document.assets.edit(), [&](const auto& asset) { return unused.contains(asset.first); });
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
