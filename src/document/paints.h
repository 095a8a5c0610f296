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

// Nothing but one fill, or one stroke that is a point wide.
Appearance plain_fill(const Color& color);
Appearance plain_stroke(const Color& color);

Paint& paint_of(PaintItem& item);
const Paint& paint_of(const PaintItem& item);
bool shows(const PaintItem& item);  // neither switched off nor wholly see-through

// The lowest one that can be seen, or null.
const Fill* first_visible_fill(const Appearance& appearance);
const Stroke* first_visible_stroke(const Appearance& appearance);
