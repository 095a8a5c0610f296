#include "editor/panels/side_panel.h"

#include "editor/inspector/inspector.h"
#include "editor/panels/artboards.h"
#include "editor/panels/history.h"
#include "editor/panels/layers.h"
#include "gui/element/scroll.h"
#include "gui/kit/theme.h"
#include "text/characters.h"
#include "ui/looks.h"
#include "ui/tip.h"
#include "ui/tour.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

struct Panel {
    Tr name, help;
    El (*render)(Editor& editor);
    bool has_list = false;  // which scrolls by itself, so that all around it stays in sight
};
constexpr Panel panels[] = {
    // in the order of SideTab
    {tr("Design"), {}, inspector},
    {tr("Layers"), tr("Drag rows to change the order or move objects to another layer."), layers_panel, true},
    {tr("Artboards", "tab"), {}, artboards_panel, true},
    {tr("History"),
     tr("Every change since the file opened. Click a step to go back to it; later steps stay until you change "
        "something."),
     history_panel, true},
};

struct Scrolled {
    State<double> offset;  // of the one panel without a list
};

El panel_tab(Editor& editor, SideTab own) {
    const Theme& t = theme();
    const Panel& panel = panels[static_cast<std::size_t>(own)];
    const bool active = own == editor.side_tab;
    El tab =
        with_type_style(row(), active ? type::body_bold : type::body)
            .id("inspector-" + std::string(panel.name.english))
            .h(30)
            .min_w(40)
            .grow()
            .center()
            .pad_x(4)
            .radius(6)
            .role(Role::tab, panel.name)
            .checked(active)
            .add(text(panel.name).min_w(0).ellipsis());
    if (*panel.help.english) tab.tooltip(Tip{panel.name, panel.help});
    if (active)
        tab.bg(t.foreground.alpha(0.08f));
    else
        tab.color(t.muted_foreground).hover(look().color(t.foreground));
    const auto show = [](Editor& editor, SideTab chosen) {
        editor.side_tab = chosen;
        editor.notify();
    };
    tab = tour_target(tab, "tab: " + lower_case(panel.name.english));
    return on_press(tab.cursor(Cursor::hand).focus_ring(keyboard_ring()), on(editor, show, own));
}

}  // namespace

El side_panel(Editor& editor) {
    const Theme& t = theme();
    El tabs =
        row()
            .h(44)
            .shrink(0)
            .items(Center)
            .pad_x(8)
            .gap(2)
            .border({.bottom = 1}, t.border)
            .role(Role::tab_list, tr("Panels"));
    for (std::size_t i = 0; i != std::size(panels); ++i) tabs.add(panel_tab(editor, static_cast<SideTab>(i)));
    const Panel& shown = panels[static_cast<std::size_t>(editor.side_tab)];
    El room = col().id("inspector-scroll").fill().min_h(0).add(shown.render(editor));
    if (!shown.has_list) room = scrolls_on(room, editor.own<Scrolled>().offset);
    return col()
        .id("inspector")
        .pane()
        .w(304)
        .h(full)
        .shrink(0)
        .bg(t.sidebar)
        .border({.left = 1}, t.border)
        .add(tabs, room);
}
