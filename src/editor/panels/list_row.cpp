#include "editor/panels/list_row.h"

#include "gui/kit/theme.h"
#include "ui/colors.h"

using namespace gui;

El list_row(El row, bool is_chosen, Press press) {
    row.items(Center).radius(6).cursor(Cursor::hand).focus_ring(keyboard_ring()).checked(is_chosen);
    if (is_chosen)
        row.bg(colors().accent_tint);
    else
        row.hover(look().bg(theme().foreground.alpha(0.05f)));
    return on_press(row, std::move(press));
}
