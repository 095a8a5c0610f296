#include "editor/controls/rows.h"

#include "gui/kit/theme.h"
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
