/*
 * Draws commands as rows in a column that scrolls when it gets too tall. `render` puts each entry
 * into a numbered cell and moves the focus with the up and down keys, while `row_of` decides
 * whether a row can be chosen at all. Choosing calls `on_choose` first, then the entry's `run` or,
 * without one, dispatches its action.
 */
#include "ui/entry_list.h"

#include "gui/window/window.h"
#include "ui/colors.h"
#include "ui/fit_label.h"
#include "ui/looks.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

El EntryList::row_of(const MenuEntry& entry) const {
    const UiColors& c = colors();
    El symbol = gui::row().w(16).shrink(0).color(entry.danger ? c.danger : c.text_muted);
    if (entry.symbol) symbol.add(entry.symbol);
    El row =
        with_type_style(gui::row(), type::body)
            .id(entry.label.english())
            .items(Center)
            .gap(10)
            .h(32)
            .pad_x(8)
            .radius(6)
            .color(entry.danger ? c.danger : c.text)
            .role(Role::menu_item, entry.label)
            .add(symbol, gui::row().fill().add(FitLabel{"label", entry.label}));
    if (const std::string keys = entry.action ? keys_of(entry.action) : ""; !keys.empty())
        row.add(Kbd{shortcut_label(keys)});
    // Returns before `on_press`, so a faded row gets no handlers. An entry with `run` skips the
    // permission check, as its action is never sent.
    if (entry.disabled || (!entry.run && !is_allowed(entry.action))) return row.opacity(0.4);
    const auto choose = [entry, on_choose = on_choose](Window& window) {
        if (on_choose) on_choose(window);
        entry.run ? entry.run(window) : window.dispatch(entry.action);
    };
    return on_press(row, choose)
        .cursor(Cursor::hand)
        .hover(look().bg(c.hover))
        .pressed(look().bg(c.pressed))
        .focus_ring(look().bg(c.hover));
}

El EntryList::render(Window& window) const {
    const auto step = [](Key& key, Window& window) {
        if (!key.plain() || (key.key != "down" && key.key != "up")) return;
        key.stop();
        key.key == "down" ? window.focus_next() : window.focus_previous();
    };
    // Entries may share a label.
    const auto numbered = [&](const MenuEntry& entry, std::size_t i) {
        return col().id(i).shrink(0).add(row_of(entry));
    };
    // Leaves 56 of the window's height free. Cells don't shrink, so a longer list scrolls.
    const double room = window.size().height - 56;
    return col().min_w(200).max_w(360).max_h(room).scroll_y().on_key(step).each(entries, numbered);
}
