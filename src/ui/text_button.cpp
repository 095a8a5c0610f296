#include "ui/text_button.h"

#include "ui/colors.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

struct Surface {
    Hsla rest, text, hover, pressed;
};
Surface surface_of(ButtonVariant variant) {
    const UiColors& c = colors();
    switch (variant) {
        case ButtonVariant::primary: return {c.accent, c.accent_foreground, c.accent_hover, c.accent_active};
        case ButtonVariant::secondary: return {c.surface, c.text, over(c.hover, c.surface), over(c.pressed, c.surface)};
        case ButtonVariant::ghost: return {transparent, c.text, c.hover, c.pressed};
        case ButtonVariant::danger: return {c.danger, c.white, c.danger.alpha(0.9f), c.danger.alpha(0.8f)};
    }
    return {};
}

struct Measures {
    double height, pad;
    TypeStyle type;
};
Measures measures_of(ButtonSize size) {
    switch (size) {
        case ButtonSize::small: return {28, 10, type::small};
        case ButtonSize::medium: return {32, 12, type::body_medium};
        case ButtonSize::large: return {40, 16, type::body_medium};
    }
    return {};
}

}  // namespace

El TextButton::render(Window&) const {
    const Surface surface = surface_of(variant);
    const Measures measures = measures_of(size);
    El button =
        with_type_style(row(), measures.type)
            .weight(500)
            .id(id)
            .h(measures.height)
            .pad_x(measures.pad)
            .shrink(0)
            .center()
            .gap(6)
            .radius(6)
            .nowrap()
            .bg(surface.rest)
            .color(surface.text)
            .role(Role::button, label)
            .focusable()
            .focus_ring(keyboard_ring());
    if (variant == ButtonVariant::secondary) button.shadow(raised_shadows());
    if (icon) button.add(icon);
    if (full_width)
        button.w(full).min_w(0).shrink(1).add(text(label).min_w(0).ellipsis());
    else
        button.add(text(label));

    Tip shown = tip;
    if (shown.title.empty() && !shortcut.empty()) shown.title = label;
    if (shown.binding.empty()) shown.binding = shortcut;
    if (!shown.title.empty()) button.tooltip(std::move(shown));
    if (disabled) return button.opacity(0.4);
    return on_press(button, on_click)
        .cursor(Cursor::hand)
        .hover(look().bg(surface.hover))
        .pressed(look().bg(surface.pressed));
}
