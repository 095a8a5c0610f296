#include "editor/window/status.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "editor/actions.h"
#include "editor/editor.h"
#include "editor/menus.h"
#include "editor/preferences.h"
#include "editor/window/selection_summary.h"
#include "gui/kit/menu.h"
#include "gui/kit/theme.h"
#include "ui/fit_label.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

void fill_zoom_menu(Menu& menu) {
    add_commands(menu, {"vector::ZoomIn", "vector::ZoomOut"});
    menu.separator();
    add_commands(menu, {"vector::FitArtboard", "vector::FitAll", "vector::ActualSize"});
}

constexpr gui::FontStyle status_font{.size = 12, .line = 16};

std::string label(const History& history, const std::string& artboard) {
    return fill(
        tr("{name}, {n} of {count}"),
        {{"name", artboard},
         {"n", std::to_string(history.active_artboard + 1)},
         {"count", std::to_string(history.state().drawing.artboards.size())}});
}

El artboard_steps(const History& history) {
    const std::string shown = active_artboard_label(history);
    // There is room for the longest name, so that the arrows stay where they are clicked.
    double width = text_width(shown, status_font);
    const std::vector<Artboard>& all = history.state().drawing.artboards;
    const auto longest = std::ranges::max_element(all, {}, [](const Artboard& board) { return board.name.size(); });
    if (longest != all.end())
        width = std::max<double>(width, std::min(text_width(label(history, longest->name), status_font), 240.f));
    return row().min_w(0).items(Center).gap(2).add(
        IconButton{.id = "prev-board",
                   .icon = {"arrow-up"},
                   .tip = {tr("Previous Artboard")},
                   .action = action("vector::PrevArtboard")},
        row().w(std::ceil(width) + 1).min_w(0).justify(Center).add(FitLabel{"artboard-of", shown}),
        IconButton{.id = "next-board",
                   .icon = {"arrow-down"},
                   .tip = {tr("Next Artboard")},
                   .action = action("vector::NextArtboard")});
}

std::string pointer_label(const Editor& editor) {
    const LengthUnit unit = editor.units();
    const auto shown = [unit](double points) { return format_decimal(points / points_in(unit), 0); };
    return fmt::format("X {}, Y {} {}", shown(editor.pointer->x), shown(editor.pointer->y), sign(unit));
}

}  // namespace

std::string active_artboard_label(const History& history) {
    const std::vector<Artboard>& all = history.state().drawing.artboards;
    return label(history, history.active_artboard < all.size() ? all[history.active_artboard].name : "");
}

El status_bar(Editor& editor) {
    const Theme& t = theme();
    const Preferences& chosen = preferences();
    El bar =
        row()
            .id("status-bar")
            .pane()
            .h(28)
            .shrink(0)
            .pad_x(10)
            .gap(14)
            .items(Center)
            .bg(t.title_bar)
            .border({.top = 1}, t.border)
            .font(status_font.size, status_font.line)
            .color(t.muted_foreground)
            .add(row().shrink(0).add(MenuButton{
                     .id = "zoom-menu",
                     .label = fmt::format("{:.{}f}%", editor.view().zoom() * 100, editor.view().zoom() < 0.01 ? 2 : 0),
                     .kind = ButtonKind::quiet,
                     .menu = fill_zoom_menu}),
                 artboard_steps(editor.document()->history));
    if (chosen.advanced && editor.pointer) bar.add(FitLabel{"pointer", pointer_label(editor), 80});
    bar.add(row().fill());
    if (chosen.advanced) {
        const bool snaps = chosen.snap_grid || chosen.snap_points || chosen.smart_guides;
        bar.add(FitLabel{"snapping", snaps ? tr("Snapping on") : tr("Snapping off"), 60});
    }
    if (const Text selected = selection_summary(editor).title; !selected.empty())
        bar.add(FitLabel{"selected", fill(tr("Selected: {name}"), {{"name", selected}})});
    return bar;
}
