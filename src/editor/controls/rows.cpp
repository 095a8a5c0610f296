#include "editor/controls/rows.h"

#include <fmt/format.h>

#include "gui/kit/theme.h"
#include "gui/window/window.h"
#include "ui/icon_button.h"
#include "ui/looks.h"

using namespace gui;

El panel_section(const Text& title) {
    return col()
        .pad({12, 16, 12, 16})
        .gap(8)
        .border({.bottom = 1}, theme().border)
        .add(text(title).font(12, 16, 600).role(Role::heading, title));
}

El labelled_row(const Text& label, El control, double width) {
    return row().min_h(28).items(Center).gap(8).add(
        text(label).w(width).shrink(0).font(13, 18).color(theme().muted_foreground), control);
}

El move_buttons(std::string_view list, std::size_t at, std::optional<std::size_t> above,
                std::optional<std::size_t> below, const Fn<void(std::size_t other)>& swap) {
    const auto button = [&](std::string_view way, const Text& name, std::optional<std::size_t> to) {
        const auto id_at = [start = fmt::format("{}-{}-", list, way)](std::size_t place) {
            return ElementId(start + std::to_string(place));
        };
        const auto focus_at = [id_at](std::size_t place) { return Focus{id_at(place).hash() & ~1ull}; };
        const auto move = [=](Window& window) {
            swap(*to);
            if (window.focused() == focus_at(at)) window.focus(focus_at(*to));
        };
        return IconButton{
            .id = id_at(at),
            .icon = {fmt::format("arrow-{}", way)},
            .tip = {name},
            .on_click = move,
            .disabled = !to,
            .focus = focus_at(at)};
    };
    return row().add(button("up", tr("Move up"), above), button("down", tr("Move down"), below));
}

El swatch(ElementId id, const std::optional<Color>& color, double size, bool selected) {
    const Theme& t = theme();
    El square =
        row()
            .id(std::move(id))
            .size(size)
            .shrink(0)
            .center()
            .clip()
            .radius(6)
            .cursor(Cursor::hand)
            .border(selected ? 2 : 1, selected ? t.primary : t.border);
    // Black on a dark panel, or white on a light one, would vanish.
    if (color) return square.bg(hsla(*color)).add(row().cover().radius(5).border(1, color_edge()));
    return square.bg(t.background).color(t.danger).add(icon("slash", size * 0.7));
}
