#include "gui/kit/controls.h"

#include "gui/kit/dialog.h"
#include "gui/kit/popover.h"
#include "gui/kit/theme.h"
#include "gui/window/frame.h"
#include "gui/window/painter.h"

namespace gui {

namespace {

constexpr double height = 28, radius = 6;
constexpr FontStyle medium{.size = 13, .line = 18, .weight = 500};

struct Surface {
    Hsla rest, hover, pressed, selected, text, border;
};
Surface surface(ButtonKind kind) {
    const Theme& t = theme();
    switch (kind) {
        case ButtonKind::normal:
            return {t.dark ? t.secondary : t.background,
                    t.secondary_hover,
                    t.secondary_active,
                    t.foreground.alpha(t.dark ? 0.2f : 0.14f),
                    t.secondary_foreground,
                    t.dark ? t.foreground.alpha(0.09f) : t.foreground.alpha(0.14f)};
        case ButtonKind::primary:
            return {t.primary, t.primary_hover, t.primary_active, t.primary_active, t.primary_foreground, transparent};
        case ButtonKind::quiet:
            return {transparent,
                    t.foreground.alpha(0.07f),
                    t.foreground.alpha(0.12f),
                    t.foreground.alpha(0.12f),
                    t.foreground,
                    transparent};
        case ButtonKind::danger:
            return {t.danger, t.danger_hover, t.danger_active, t.danger_active, t.danger_foreground, transparent};
    }
    return {};
}

// Parted from the control by a gap, so that it shows beside any color.
Shadows ring() { return {{theme().background, {}, 0, 2}, {theme().ring, {}, 0, 4}}; }

// A box or a track that belongs to a row with a label, and shows that the keyboard has reached the row.
El ringed(El mark, bool has_focus) { return has_focus ? mark.shadow(ring()) : mark; }

}  // namespace

Look focus_look() { return look().shadow(ring()); }

El Button::render(Window& window) const {
    const Surface s = surface(kind);
    El button =
        row()
            .id(id)
            .h(height)
            .min_w(height)
            .center()
            .gap(6)
            .pad_x(label.empty() ? 5 : 12)
            .radius(radius)
            .border(1, s.border)
            .bg(selected ? s.selected : s.rest)
            .color(s.text)
            .font(medium)
            .nowrap()
            .role(Role::button, label.empty() ? tooltip : Text());
    if (icon) button.add(gui::icon(icon.name));
    if (!label.empty()) {
        // Beside what ends the button, the label gives way first.
        El words = gui::text(label);
        button.add(trailing_icon ? words.ellipsis().grow() : words);
    }
    if (trailing_icon) button.pad({.right = 8, .left = 12}).add(gui::icon(trailing_icon.name, 14).opacity(0.65));
    if (!tooltip.empty() || action)
        button.tooltip(Tooltip{.title = tooltip.empty() ? label : tooltip, .detail = tooltip_detail, .action = action});
    if (disabled || (!on_click && !is_allowed(action))) return button.opacity(0.45);

    button.focusable().hover(look().bg(s.hover)).pressed(look().bg(s.pressed)).focus_ring(focus_look());
    if (kind == ButtonKind::primary) window.own<DefaultButton>().focus = window.focus_handle(id);
    if (on_click) return button.on_click(on_click);
    if (action) button.on_click([action = action](Window& window) { window.dispatch(action); });
    return button;
}

El CheckBox::render(Window& window) const {
    const Theme& t = theme();
    El box = row().size(16).shrink(0).center().radius(4);
    if (checked)
        box.bg(t.primary).color(t.primary_foreground).add(gui::icon("check", 12));
    else
        box.border(1.5, t.muted_foreground.alpha(0.75f)).group_hover("check-box", look().border_color(t.foreground));
    El all =
        row()
            .id(id)
            .min_h(height)
            .items(Center)
            .gap(8)
            .group("check-box")
            .font(13, 18)
            .role(Role::check_box, label)
            .checked(checked)
            .add(ringed(box, window.shows_focus(window.focus_handle(id))));
    if (!label.empty()) all.add(text(label).shrink(1).min_w(0));
    if (!tooltip.empty()) all.tooltip(Tooltip{.title = tooltip});
    if (disabled) return all.opacity(0.45);
    return all.focusable().on_click([change = on_change, on = !checked](Window& window) {
        if (change) change(on, window);
    });
}

El Switch::render(Window& window) const {
    const Theme& t = theme();
    constexpr Shadows raised{{black.alpha(0.25f), {0, 1}, 2}};
    El track =
        row()
            .size(34, 20)
            .items(Center)
            .justify(on ? End : Start)
            .pad(2)
            .radius(10)
            .bg(on ? t.primary : t.muted_foreground.alpha(0.5f))
            .group_hover("switch", look().bg(on ? t.primary_hover : t.muted_foreground.alpha(0.65f)))
            .add(row().size(16).radius(8).bg(white).shadow(raised));
    El all =
        row()
            .id(id)
            .h(height)
            .shrink(0)
            .items(Center)
            .group("switch")
            .role(Role::toggle, name)
            .checked(on)
            .add(ringed(track, window.shows_focus(window.focus_handle(id))));
    if (disabled) return all.opacity(0.45);
    return all.focusable().on_click([change = on_change, on = !on](Window& window) {
        if (change) change(on, window);
    });
}

El Tooltip::render(Window&) const {
    const Theme& t = theme();
    const std::string keys = action ? shortcut_label(keys_of(action)) : "";
    El first = row().items(Center).gap(8).add(text(title).font(13, 18, 600));
    if (!keys.empty())
        first.add(
            row()
                .shrink(0)
                .pad_x(5)
                .radius(4)
                .bg(t.foreground.alpha(0.06f))
                .font(12, 18, 500)
                .color(t.muted_foreground)
                .add(keys));
    El tip = floating_panel().pad({9, 11, 9, 11}).gap(3).max_w(300).add(first);
    if (!detail.empty()) tip.add(text(detail).font(12, 16).color(t.muted_foreground));
    return tip;
}

El PlainTooltip::render(Window& window) const { return Tooltip{.title = text}.render(window); }

El window_edge(Window& window) {
    if (window.maximized() || window.full_screen()) return {};
    constexpr int above_all = 2'000'000;
    const auto paint = [](Rect at, Painter& painter) {
        const Rect sides[] = {
            {at.x0, at.y0, at.x1, at.y0 + 1},
            {at.x0, at.y1 - 1, at.x1, at.y1},
            {at.x0, at.y0 + 1, at.x0 + 1, at.y1 - 1},
            {at.x1 - 1, at.y0 + 1, at.x1, at.y1 - 1}};
        painter.boxes(sides, theme().window_edge);
    };
    return canvas({}, paint).late(above_all).cover();
}

}  // namespace gui
