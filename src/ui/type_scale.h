// The sizes in which the program's own widgets write.
#pragma once

#include <string_view>

#include "gui/element/element.h"

struct TypeStyle {
    float size, line_height;
    std::uint16_t weight;
    bool monospaced = false;
};

namespace type {
constexpr TypeStyle small{12, 16, 400}, small_bold{12, 16, 600};
constexpr TypeStyle body{13, 18, 400}, body_medium{13, 18, 500}, body_bold{13, 18, 600};
constexpr TypeStyle section{14, 19, 600}, article{14, 20, 400};
constexpr TypeStyle title{15, 20, 600};
constexpr TypeStyle heading{18, 24, 600}, large_heading{22, 28, 650}, huge_heading{30, 36, 700};
}  // namespace type

// A style that is not monospaced leaves the family to the element.
gui::El with_type_style(gui::El element, TypeStyle style);
gui::El text_in(TypeStyle style, std::string_view text);

// The room that a text needs on one line, in whole pixels, with so much space on either side.
float measure_text_width(std::string_view text, TypeStyle style, float padding = 0);
