#include "effects/expand.h"

#include <algorithm>
#include <limits>

#include "effects/apply.h"

namespace {

bool expand(Nodes& nodes, ExpandContext& context);

// What an object holds comes first, so that a group's effects see its objects with theirs. False: nothing to expand.
bool expand(const Node& node, Node& expanded, ExpandContext& context) {
    bool changed = false;
    if (const Nodes* held = children(node)) {
        Nodes inner = *held;
        if (expand(inner, context)) {
            expanded = node;
            *children(expanded) = std::move(inner);
            changed = true;
        }
    }
    if (node.mask) {
        Node mask;
        if (expand(*node.mask->node, mask, context)) {
            if (!changed) expanded = node;
            expanded.mask->node = std::move(mask);
            changed = true;
        }
    }
    if (!node.visible) return changed;
    std::optional<Node> replacement = apply_effects(changed ? expanded : node, context);
    if (!replacement) return changed;
    expanded = std::move(*replacement);
    return true;
}

bool expand(Nodes& nodes, ExpandContext& context) {
    bool changed = false;
    const Nodes before = nodes;
    std::size_t at = 0;
    for (const Shared<Node>& node : before) {
        if (Node expanded; expand(*node, expanded, context)) {
            nodes.edit(at) = std::move(expanded);
            changed = true;
        }
        ++at;
    }
    return changed;
}

template <class T>
bool expand_each(List<T>& definitions, ExpandContext& context) {
    bool changed = false;
    for (std::size_t i = 0; i != definitions.size(); ++i) {
        Nodes content = definitions[i]->children;
        if (!expand(content, context)) continue;
        definitions.edit(i).edit().children = std::move(content);
        changed = true;
    }
    return changed;
}

}  // namespace

Document expand_effects(const Document& document, const ExpandOptions& options, std::vector<Id>* cut) {
    // Symbols and patterns first: effects of objects may show them.
    Document expanded = document;
    constexpr Id room = 1'000'000;  // for objects that are made while somebody looks at the result
    constexpr Id last = std::numeric_limits<Id>::max();
    ExpandContext definitions{document, options, document.next_id > last - room ? last : document.next_id + room,
                              50000,    {},      {}};
    bool changed = expand_each(expanded.symbols, definitions);
    changed |= expand_each(expanded.patterns, definitions);

    const Document source = expanded;
    ExpandContext context{source,         options, definitions.last_id, definitions.copies_left, definitions.new_assets,
                          definitions.cut};
    changed |= expand(expanded.layers, context);
    if (cut) *cut = context.cut;
    if (!changed) return document;
    expanded.next_id = context.last_id == last ? last : context.last_id + 1;
    if (!context.new_assets.empty())
        for (auto& [key, asset] : context.new_assets) expanded.assets.edit().insert_or_assign(key, asset);
    return expanded;
}
