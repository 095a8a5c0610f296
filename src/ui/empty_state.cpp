#include "ui/empty_state.h"

#include "ui/colors.h"
#include "ui/text_button.h"
#include "ui/type_scale.h"

using namespace gui;

El EmptyState::render(Window&) const {
    const UiColors& c = colors();
    const El tile =
        row()
            .size(44)
            .shrink(0)
            .center()
            .margin({.bottom = 4})
            .radius(12)
            .bg(c.inset)
            .color(c.text_muted)
            .add(gui::icon(icon.name, 20));
    El all =
        col()
            .id(id)
            .w(full)
            .items(Center)
            .gap(8)
            .pad({28, 20, 28, 20})
            .text_align(Center)
            .add(tile, text_in(type::title, title).w(full).color(c.text),
                 text_in(type::body, body).w(full).max_w(320).color(c.text_muted));
    if (action)
        all.add(row()
                    .margin({.top = 6})
                    .add(TextButton{.id = id.text() + "-action",
                                    .label = action->label,
                                    .on_click = action->run,
                                    .variant = ButtonVariant::secondary}));
    return all;
}
