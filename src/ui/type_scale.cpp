/*
 * Sets elements in a TypeStyle and measures text with the same four values.
 */
#include "ui/type_scale.h"

#include <cmath>

#include "gui/window/window.h"

gui::El with_type_style(gui::El element, TypeStyle style) {
    element.font(style.size, style.line_height, style.weight);
    return style.monospaced ? element.monospaced() : element;
}

gui::El text_in(TypeStyle style, std::string_view text) { return with_type_style(gui::text(text), style); }

float measure_text_width(std::string_view text, TypeStyle style, float padding) {
    const gui::FontStyle font{style.size, style.line_height, style.weight, style.monospaced};
    // Rounds up and adds a spare pixel: a text 40.2 wide with padding 8 gets 41 + 1 + 16 = 58.
    return std::ceil(gui::text_width(text, font)) + 1 + 2 * padding;
}
