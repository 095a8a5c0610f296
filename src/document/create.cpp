#include "document/create.h"

#include "base/texts.h"

namespace {

constexpr std::size_t most_swatches = 10000;

Node new_layer(Id id, std::string name) {
    Node node;
    node.id = id;
    node.name = std::move(name);
    node.kind = Layer{.children = {}, .color = {0.31f, 0.5f, 1, 1}, .is_template = false};
    return node;
}

}  // namespace

Document new_default_document() {
    Document document;
    document.artboards.push_back({.name = "1", .rect = {0, 0, 612, 792}, .background = {}});
    document.layers.push_back(new_layer(document.next_id++, "Layer 1"));
    return document;
}

DocumentState new_named_document(std::string name, double width, double height, LengthUnit units) {
    Document document = new_default_document();
    document.artboards.front().name = std::move(name);
    document.artboards.front().rect = {0, 0, std::max(width, 1.0), std::max(height, 1.0)};
    document.layers.edit(0).edit().name = tr("Layer 1").text();
    DocumentState state(std::move(document));
    state.settings.edit().units = units;
    return state;
}

Id add_to_layer(Document& document, std::size_t layer, Node node) {
    const Id id = node.id;
    if (document.layers.empty()) document.layers.push_back(new_layer(document.next_id++, "Layer 1"));
    layer = std::min(layer, document.layers.size() - 1);
    if (children(*document.layers[layer])) children(document.layers.edit(layer).edit())->push_back(std::move(node));
    return id;
}

void add_swatch_group(DocumentState& state, const std::string& group, std::span<const Color> colors) {
    const std::size_t room = most_swatches - std::min(state.swatches->size(), most_swatches);
    if (room == 0) return;
    for (const Color& color : colors.first(std::min(room, colors.size())))
        state.swatches.edit().push_back({.name = {}, .color = color, .global = true, .group = group, .extra = {}});
}

Document document_for_node(const Document& source, const Node& node) {
    Document document = new_default_document();
    document.assets = source.assets;
    document.symbols = source.symbols;
    document.patterns = source.patterns;
    Node alone = node;
    alone.visible = true;
    alone.transform = {};
    alone.opacity = 1;
    alone.blend = BlendMode::normal;
    alone.mask.reset();
    alone.effects.clear();
    add_to_layer(document, 0, std::move(alone));
    return document;
}
