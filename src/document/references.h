// What an object shows besides what it holds: symbols and patterns, by their ids.
#pragma once

#include <algorithm>

#include "document/paints.h"

// For one more symbol, or one more pattern.
template <class Definition>
Id free_id(const List<Definition>& definitions) {
    Id id = 1;
    for (const Shared<Definition>& each : definitions) id = std::max(id, each->id + 1);
    return id;
}

// Calls on_symbol(id) and on_pattern(id) for each of them, with ids that can be changed when the object can. Other
// objects within this one are not looked at.
template <class SomeNode, class OnSymbol, class OnPattern>
void visit_references(SomeNode& node, OnSymbol on_symbol, OnPattern on_pattern) {
    if (auto* instance = std::get_if<Instance>(&node.kind)) on_symbol(instance->symbol);
    visit_paints(node, [&](auto& paint) {
        if (auto* pattern = std::get_if<PatternPaint>(&paint)) on_pattern(pattern->pattern);
    });
    for (auto& effect : node.effects)
        if (auto* brush = std::get_if<BrushEffect>(&effect); brush && brush->symbol) on_symbol(*brush->symbol);
}
