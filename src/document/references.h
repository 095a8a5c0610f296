// What an object shows besides what it holds: symbols and patterns, by their ids.
#pragma once

#include "document/node.h"

// Calls on_symbol(id) and on_pattern(id) for each of them, with ids that can be changed when the object can. Other
// objects within this one are not looked at.
template <class SomeNode, class OnSymbol, class OnPattern>
void visit_references(SomeNode& node, OnSymbol on_symbol, OnPattern on_pattern) {
    const auto visit_paint = [&](auto& paint) {
        if (auto* pattern = std::get_if<PatternPaint>(&paint)) on_pattern(pattern->pattern);
    };
    if (auto* instance = std::get_if<Instance>(&node.kind)) on_symbol(instance->symbol);
    if (auto* look = appearance(node))
        for (auto& item : look->items)
            std::visit([&](auto& fill_or_stroke) { visit_paint(fill_or_stroke.paint); }, item);
    if (auto* text = std::get_if<TextObject>(&node.kind))
        for (auto& paragraph : text->paragraphs)
            for (auto& run : paragraph.runs)
                if (run.style.fill) visit_paint(*run.style.fill);
    for (auto& effect : node.effects)
        if (auto* brush = std::get_if<BrushEffect>(&effect); brush && brush->symbol) on_symbol(*brush->symbol);
}
