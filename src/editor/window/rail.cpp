#include "editor/window/rail.h"

#include "editor/actions.h"
#include "editor/controls/rows.h"
#include "editor/editor.h"
#include "editor/inspector/fill.h"
#include "editor/inspector/nothing_selected.h"
#include "editor/inspector/stroke.h"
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

// Where the tools are scrolled to, and how much room they could have, have and need.
struct RailScroll {
    State<double> offset;
    State<Rect> free, room, tools;
    Tool shown = nullptr;  // that was last brought into sight
};

constexpr double tools_gap = 2, tool_icon = 20, half_an_icon = tool_icon / 2;
struct ToolSize {
    double width, pad, height;
};
constexpr ToolSize small{40, 9, 38}, with_label{60, 6, 48};

// Where not all tools fit, the room for them ends in the middle of an icon: what fades out there says that more follow.
double room_for_tools(const RailScroll& scroll, const ToolSize& size) {
    const double free = scroll.free->height();
    if (scroll.tools->height() <= free) return free;
    const double each = size.height + tools_gap, half = size.pad + half_an_icon;
    return std::floor((free - half) / each) * each + half;
}

// Once for each tool that is chosen, so that people can look at the others.
void bring_into_sight(Editor& editor, Rect button) {
    auto& [offset, free, room, tools, shown] = editor.own<RailScroll>();
    if (room->height() == 0) return;  // the first frame only measures
    if (std::exchange(shown, editor.tool) == editor.tool) return;
    constexpr double margin = 28;  // beyond the faded edge
    const double above = room->y0 + margin - button.y0, below = button.y1 + margin - room->y1;
    const double each = button.height() + tools_gap;  // by whole buttons, so that the room still ends in an icon
    if (above > 0) offset.set(std::max(0.0, *offset - std::ceil(above / each) * each));
    if (below > 0) offset.set(*offset + std::ceil(below / each) * each);
}

El tool_button(Editor& editor, const ToolKind& tool, bool advanced) {
    const Theme& t = theme();
    const ToolSize& size = advanced ? small : with_label;
    const Tool chosen = tool.chosen ? tool.chosen(editor) : &tool;
    const bool lit = button_of(editor.tool) == &tool;
    El button =
        col()
            .id("tool-" + std::string(tool.name.english))
            .w(size.width)
            .shrink(0)
            .items(Center)
            .pad_y(size.pad)
            .gap(2)
            .radius(8)
            .color(lit ? colors().accent_text : t.muted_foreground)
            .role(Role::toggle, tool.name)
            .checked(lit)
            .tooltip(Tip{tool.name, tool.description, keys_of(action(tool.command))})
            .add(icon(tool.icon, tool_icon));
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

El color_chip(Editor& editor, const char* id, const std::optional<Color>& color, Tip tip, RenderSection section) {
    const auto show_colors = [section](Editor& editor) {
        show_section(editor, editor.selection().empty() ? new_shapes_section : section);
    };
    const El chip = swatch(id, color).role(Role::button, tip.title).tooltip(tip).focus_ring(keyboard_ring());
    return on_press(chip, on(editor, show_colors));
}

// What new shapes look like. The fill lies over the stroke.
El color_chips(Editor& editor) {
    El stroke = color_chip(editor, "stroke-chip", editor.stroke,
                           {tr("Stroke"), tr("The colour of the outline of new shapes.")}, stroke_section);
    El fill = color_chip(
        editor, "fill-chip", editor.fill,
        {tr("Fill"), tr("The colour inside new shapes. Shift+X swaps fill and stroke.")}, fill_section);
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
    El tools = col().shrink(0).w(full).items(Center).gap(tools_gap).add(measured(scroll.tools));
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
            .add(col().fill().min_h(0).w(full).add(
                     measured(scroll.free),
                     with_faded_edges(
                         col().fill().min_h(0).w(full).scroll_y(scroll.offset).add(tools), t.title_bar,
                         scroll.room->y0 - scroll.tools->y0, scroll.tools->y1 - scroll.room->y1, half_an_icon)
                         .h(room_for_tools(scroll, advanced ? small : with_label))
                         .w(full)
                         .add(measured(scroll.room))),
                 color_chips(editor));
    if (advanced)
        rail.add(IconButton{
            .id = "swap-colors",
            .icon = {"arrow-down"},
            .tip = {tr("Swap Fill and Stroke")},
            .action = action("vector::SwapFillStroke")});
    return rail;
}
