#include "editor/panels/artboards.h"

#include <fmt/format.h>

#include "editor/commands/artboards.h"
#include "editor/content/page_sizes.h"
#include "editor/controls/rows.h"
#include "editor/editor.h"
#include "editor/labels.h"
#include "editor/panels/list_row.h"
#include "editor/panels/rename.h"
#include "gui/element/scroll.h"
#include "gui/kit/controls.h"
#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "gui/kit/theme.h"

using namespace gui;

namespace {

struct Scrolled {
    State<double> offset;
};

void rename_row(Editor& editor, std::size_t index) {
    const std::vector<Artboard>& all = editor.document()->history.state().drawing.artboards;
    if (index >= all.size()) return;
    start_rename(editor, {"board-row", index}, all[index].name, [index](Edit& e, const std::string& name) {
        std::vector<Artboard>& all = e.drawing().artboards;
        if (index < all.size() && !name.empty()) all[index].name = name;
    });
}

El artboard_row(Editor& editor, const Artboard& artboard, std::size_t index) {
    const Rect rect = upright(artboard.rect);
    const std::string size = format_size(rect.width(), rect.height(), editor.units());
    const Hsla soft = theme().muted_foreground;
    const El shown =
        row()
            .id({"board-row", index})
            .h(36)
            .shrink(0)
            .pad_x(8)
            .gap(8)
            .role(Role::list_item, artboard.name, size)
            .add(row().shrink(0).color(soft).add(icon("frame", 14)),
                 name_in(editor, {"board-row", index}, artboard.name), text(size).shrink(0).font(12, 16).color(soft));
    return list_row(shown, index == editor.document()->history.active_artboard, on(editor, show_artboard, index),
                    on(editor, rename_row, index));
}

void fill_sizes(Editor& editor, Menu& menu) {
    for (const PageSize& size : page_sizes())
        menu.item(fmt::format("{}, {}", size.name.text(), size_text(size)),
                  on(editor, resize_artboard, std::optional(size.width), std::optional(size.height)));
}

El size_section(Editor& editor) {
    const OpenDocument& document = *editor.document();
    const bool has_any = !document.history.state().drawing.artboards.empty();
    const Rect rect = has_any ? document.active_artboard() : Rect();
    const double each = points_in(editor.units());
    const auto set_width = [each](Editor& editor, double typed) { resize_artboard(editor, typed * each, {}); };
    const auto set_height = [each](Editor& editor, double typed) { resize_artboard(editor, {}, typed * each); };
    const auto field = [&](const char* id, Tr label, double points, auto change) {
        return NumField{
            .id = id,
            .value = points / each,
            .label = label,
            .unit = sign(editor.units()),
            .on_change = on(editor, change)};
    };
    return panel_section(tr("This artboard"))
        .add(row().gap(6).add(field("board-w", tr("W", "width"), rect.width(), set_width),
                              field("board-h", tr("H", "height"), rect.height(), set_height)),
             row().add(MenuButton{.id = "board-preset", .label = tr("Common sizes"), .menu = on(editor, fill_sizes)}));
}

El buttons(Editor& editor) {
    const auto button = [&](const char* id, Tr label, const char* icon, auto press, auto... how) {
        return Button{
            .id = id, .label = label, .icon = {icon}, .kind = ButtonKind::quiet, .on_click = on(editor, press, how...)};
    };
    const auto add = [](Editor& editor) { add_artboard(editor); };
    const History& history = editor.document()->history;
    const auto& artboards = history.state().drawing.artboards;
    const std::string_view active =
        history.active_artboard < artboards.size() ? artboards[history.active_artboard].name : std::string_view();
    return row()
        .wrap()
        .gap(4)
        .pad({10, 8, 10, 8})
        .role(Role::group, active)  // whoever doesn't see the list hears which is meant
        .add(button("board-add", tr("Add artboard"), "plus", add),
             button("board-duplicate", tr("Duplicate"), "copy", duplicate_artboard),
             button("board-delete", tr("Delete"), "trash", delete_artboard),
             button("board-up", tr("Move up"), "arrow-up", move_artboard, Towards::start),
             button("board-down", tr("Move down"), "arrow-down", move_artboard, Towards::end),
             button("board-fit-art", tr("Fit to art"), "", fit_artboard_to_art),
             button("board-fit-sel", tr("Fit to selection"), "", fit_artboard_to_selection));
}

}  // namespace

El artboards_panel(Editor& editor) {
    El rows = col().id("board-rows").pad({8, 4, 8, 4}).role(Role::list, tr("Artboards"));
    rows.each(editor.document()->history.state().drawing.artboards, [&](const Artboard& artboard, std::size_t index) {
        return artboard_row(editor, artboard, index);
    });
    // What is below the list stays in its place when an artboard comes or goes.
    rows = scrolls_on(rows.fill().min_h(0), editor.document()->own<Scrolled>().offset);
    return col().size(full).add(
        rows.border({.bottom = 1}, theme().border), size_section(editor).shrink(0), buttons(editor).shrink(0));
}
