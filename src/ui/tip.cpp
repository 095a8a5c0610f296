#include "ui/tip.h"

#include <algorithm>

#include "gui/kit/popover.h"
#include "gui/window/app.h"
#include "ui/colors.h"
#include "ui/type_scale.h"

using namespace gui;

El Tip::render(Window&) const {
    const UiColors& c = colors();
    const std::string also = alias.empty() ? "" : fill(tr("Also called: {name}"), {{"name", alias}});

    const std::string keys = binding.empty() && action ? keys_of(action) : binding;
    constexpr float room_for_keys = 60, widest = 300;
    float width = measure_text_width(title, type::body_bold) + (keys.empty() ? 0 : room_for_keys);
    for (const std::string_view line : {description.shown(), std::string_view(also)})
        if (!line.empty()) width = std::max(width, measure_text_width(line, type::small));

    El first = row().items(Center).gap(8).add(text_in(type::body_bold, title).fill().color(c.text));
    if (!keys.empty()) first.add(Kbd{shortcut_label(keys)});
    El tip =
        col()
            .id("tip")
            .w(std::min(width + 22, widest))
            .pad({9, 11, 9, 11})
            .radius(8)
            .bg(c.surface)
            .shadow(floating_shadows())
            .add(first);
    if (!description.empty()) tip.add(text_in(type::small, description).margin({.top = 3}).color(c.text_muted));
    if (!also.empty()) tip.add(text_in(type::small, also).margin({.top = 4}).color(c.text_subtle));
    return tip;
}

El Kbd::render(Window&) const {
    return with_type_style(row(), type::small)
        .font(12, 18, 500)
        .h(18)
        .shrink(0)
        .items(Center)
        .pad_x(5)
        .radius(4)
        .nowrap()
        .bg(color ? color->alpha(0.2f) : colors().inset)
        .color(color.value_or(colors().text_muted))
        .add(label);
}
