#include "editor/panels/list_row.h"

#include "gui/kit/theme.h"
#include "ui/colors.h"

using namespace gui;

El list_row(El row, bool is_chosen, Press press, Fn<void()> rename) {
    row.items(Center).radius(6).cursor(Cursor::hand).checked(is_chosen);
    // The ring runs inside, as lists cut what reaches beyond their rows.
    row.border(2, transparent).focus_ring(look().border_color(colors().focus_ring));
    if (is_chosen)
        row.bg(colors().accent_tint);
    else
        row.hover(look().bg(theme().foreground.alpha(0.05f)));
    if (!rename) return on_press(row, std::move(press));
    row.on_key([rename](Key& key) {
        if (key.key != "f2" || !key.plain()) return;
        key.stop();
        rename();
    });
    return on_press(row, [press = std::move(press), rename](Click& click, Window& window) {
        click.clicks > 1 && !click.keyboard ? rename() : press(click, window);
    });
}
