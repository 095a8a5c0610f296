#include "ui/title_bar.h"

#include "gui/kit/theme.h"
#include "gui/window/window.h"
#include "ui/brand_logo.h"
#include "ui/caption_buttons.h"

using namespace gui;

El TitleBar::render(Window& window) const {
    constexpr double caption_room = 144;
    const El logo = row().pad_x(6).items(Center).add(BrandLogo{16});
    const El group =
        row().id("title-bar-leading").gap(4).items(Center).occlude().add(logo, menu).each(leading, [](El control) {
            return control;
        });
    const El drag_area =
        row()
            .id("title-bar-drag")
            .fill()
            .h(full)
            .pad({.right = 6, .left = 8})
            .items(Center)
            .area(Area::drag)
            .add(row().grow().shrink(1).basis(0).h(full).items(Center).add(group),
                 row().pad_x(12).min_w(0).clip().shrink(keep_title_width ? 0 : 1).justify(Center).add(title),
                 OverflowRow{.id = "title-bar-trailing",
                             .children = trailing,
                             .gap = 4,
                             .end_x = window.size().width - caption_room,
                             .occlude = true,
                             .hugs = !title});  // else both sides are as wide, and the title stands in the middle
    return row()
        .id("title-bar")
        .pane()
        .size(full, 40)
        .shrink(0)
        .items(Center)
        .bg(transparent ? gui::transparent : theme().title_bar)
        .border({.bottom = 1}, theme().title_bar_border)
        .add(drag_area, CaptionButtons{});
}
