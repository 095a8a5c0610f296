// What an object itself is painted with.
#pragma once

#include "document/node.h"

// Calls f(paint) for each fill, stroke and run of letters, with paints that can be changed when the object can.
template <class SomeNode, class F>
void visit_paints(SomeNode& node, F f) {
    if (auto* look = appearance(node))
        for (auto& item : look->items) std::visit([&](auto& fill_or_stroke) { f(fill_or_stroke.paint); }, item);
    if (auto* text = std::get_if<TextObject>(&node.kind))
        for (auto& paragraph : text->paragraphs)
            for (auto& run : paragraph.runs)
                if (run.style.fill) f(*run.style.fill);
}
