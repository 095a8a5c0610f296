#include "ui/doc_title.h"

#include "ui/colors.h"
#include "ui/fit_label.h"
#include "ui/type_scale.h"

using namespace gui;

El DocTitle::render(Window&) const {
    const UiColors& c = colors();
    const El badge =
        row().size(18).shrink(0).center().radius(4).bg(badge_color).color(c.white).add(gui::icon(icon.name, 12));
    const El name = with_type_style(row(), type::body_bold).max_w(260).color(c.text).add(FitLabel{"doc-title", title});
    El all = row().items(Center).gap(8).margin({.left = 4}).min_w(0).add(badge, name);
    if (!status.empty()) all.add(text_in(type::small, status).shrink(0).color(c.text_muted));
    return all;
}
