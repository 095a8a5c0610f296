// The sizes in which the program's own widgets write.
#pragma once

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

inline gui::El with_type_style(gui::El element, TypeStyle style) {
    return element.font({.size = style.size, .line = style.line_height, .weight = style.weight, .monospaced = style.monospaced});
}
