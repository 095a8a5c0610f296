#include "editor/window/rail.h"

#include "editor/actions.h"
#include "editor/controls/rows.h"
#include "editor/editor.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "editor/tool_options.h"
#include "gui/kit/faded_edges.h"
#include "gui/kit/theme.h"
#include "ui/colors.h"
#include "ui/icon_button.h"
#include "ui/looks.h"
#include "ui/tour.h"

using namespace gui;

namespace {

// Where the tools are scrolled to, and how much room they have and need.
struct RailScroll {
    State<double> offset;
    State<Rect> room, tools;
    Tool shown = nullptr;  // that was last brought into sight
};

// Once for each tool that is chosen, so that people can look at the others.
void bring_into_sight(Editor& editor, Rect button) {
    auto& [offset, room, tools, shown] = editor.own<RailScroll>();
    if (room->height() == 0) return;  // the first frame only measures
    if (std::exchange(shown, editor.tool) == editor.tool) return;
    constexpr double margin = 28;  // beyond the faded edge
    const double above = room->y0 + margin - button.y0, below = button.y1 + margin - room->y1;
    if (above > 0 || below > 0) offset.set(std::max(0.0, *offset + (above > 0 ? -above : below)));
}

El tool_button(Editor& editor, const ToolKind& tool, bool advanced) {
    const Theme& t = theme();
    const Tool chosen = tool.chosen ? tool.chosen(editor) : &tool;
    const bool lit = button_of(editor.tool) == &tool;
    El button =
        col()
            .id("tool-" + std::string(tool.name.english))
            .w(advanced ? 40 : 60)
            .shrink(0)
            .items(Center)
            .pad_y(advanced ? 9 : 6)
            .gap(2)
            .radius(8)
            .color(lit ? colors().accent_text : t.muted_foreground)
            .role(Role::toggle, tool.name)
            .checked(lit)
            .tooltip(Tip{tool.name, tool.description, keys_of(action(tool.command))})
            .add(icon(tool.icon, 20));
    button = tour_target(button, std::string("tool: ") + tool.id);
    if (!advanced) button.add(text(tool.label).max_w(full).font(12, 14).ellipsis());
    if (lit)
        button.bg(t.background)
            .shadow({{black.alpha(0.05f), {0, 1}, 2}})
            .add(canvas(on(editor, bring_into_sight)).cover());
    else
        button.hover(look().color(t.foreground).bg(t.foreground.alpha(0.06f)));
    return on_press(button.cursor(Cursor::hand).focus_ring(keyboard_ring()), on(editor, set_tool, chosen));
}

El color_chip(Editor& editor, const char* id, const std::optional<Color>& color, Tip tip) {
    const auto show_colors = [](Editor& editor) {
        editor.side_tab = SideTab::design;
        editor.notify();
    };
    const El chip = swatch(id, color).role(Role::button, tip.title).tooltip(tip).focus_ring(keyboard_ring());
    return on_press(chip, on(editor, show_colors));
}

// What new shapes look like. The fill lies over the stroke.
El color_chips(Editor& editor) {
    El stroke = color_chip(
        editor, "stroke-chip", editor.stroke, {tr("Stroke"), tr("The colour of the outline of new shapes.")});
    El fill = color_chip(editor, "fill-chip", editor.fill,
                         {tr("Fill"), tr("The colour inside new shapes. Shift+X swaps fill and stroke.")});
    return row()
        .id("fill-stroke")
        .size(40)
        .shrink(0)
        .margin({.top = 8})
        .add(stroke.at({.right = 0, .bottom = 0}), fill.at({.top = 0, .left = 0}));
}

}  // namespace

El tool_rail(Editor& editor) {
    const Theme& t = theme();
    const bool advanced = preferences().advanced;
    const RailScroll& scroll = editor.own<RailScroll>();
    const auto measured = [](State<Rect> into) { return canvas([into](Rect at) { into.set(at); }).cover(); };
    El tools = col().shrink(0).w(full).items(Center).gap(2).add(measured(scroll.tools));
    for (const Tool tool : all_tools())
        if (!tool->button && (advanced || tool->simple)) tools.add(tool_button(editor, *tool, advanced));
    El rail =
        col()
            .id("rail")
            .pane()
            .role(Role::group, tr("Tools"))
            .w(advanced ? 52 : 72)
            .h(full)
            .shrink(0)
            .items(Center)
            .pad_y(8)
            .gap(2)
            .bg(t.title_bar)
            .border({.right = 1}, t.border)
            .add(with_faded_edges(col().fill().min_h(0).w(full).scroll_y(scroll.offset).add(tools), t.title_bar,
                                  scroll.room->y0 - scroll.tools->y0, scroll.tools->y1 - scroll.room->y1)
                     .fill()
                     .min_h(0)
                     .w(full)
                     .add(measured(scroll.room)),
                 color_chips(editor));
    if (advanced)
        rail.add(IconButton{
            .id = "swap-colors",
            .icon = {"arrow-down"},
            .tip = {tr("Swap Fill and Stroke")},
            .action = action("vector::SwapFillStroke")});
    return rail;
}
