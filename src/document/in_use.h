// What the objects of a drawing use: its symbols, patterns and styles.
#pragma once

#include "document/state.h"

// Whether an object has the look of the style. `own` is its own look, as `style_of` gives it.
bool has_style(const GraphicStyle& own, const GraphicStyle& style);

// Removes symbols and patterns that no object shows, neither itself nor through others.
void drop_unused_definitions(Document& drawing);
// The same for styles: those that no text follows, and looks that no object has.
void drop_unused_styles(const Document& drawing, std::vector<GraphicStyle>& styles,
                        std::vector<TextStyle>& text_styles);
