#include "editor/window/workspace.h"

#include <fmt/format.h>

#include "editor/actions.h"
#include "editor/canvas/canvas.h"
#include "editor/content/checklist.h"
#include "editor/editor.h"
#include "editor/inspector/geometry.h"
#include "editor/labels.h"
#include "editor/menus.h"
#include "editor/panels/side_panel.h"
#include "editor/preferences.h"
#include "editor/tool.h"
#include "editor/window/context_bar.h"
#include "editor/window/hints.h"
#include "editor/window/rail.h"
#include "editor/window/selection_summary.h"
#include "editor/window/status.h"
#include "editor/window/tabs.h"
#include "editor/window/unseen_changes.h"
#include "gui/kit/menu.h"
#include "gui/kit/theme.h"
#include "ui/easing.h"
#include "ui/fit_label.h"
#include "ui/overflow_row.h"

using namespace gui;

namespace {

void fill_canvas_menu(Menu& menu) {
    add_commands(menu, {"vector::Undo"});
    menu.separator();
    add_commands(menu, {"vector::Cut", "vector::Copy", "vector::Paste", "vector::Duplicate", "vector::Delete"});
    menu.separator();
    add_commands(menu, {"vector::Group", "vector::Ungroup", "vector::BringToFront", "vector::SendToBack",
                        "vector::Unite", "vector::MinusFront", "vector::SelectAll"});
}

// Fades in when a tool is chosen for the first time.
El hint_area(Editor& editor, Window& window) {
    if (!preferences().hints) return {};
    const FitLabel words{.id = "hint", .text = hint(editor), .shorter = first_sentence(hint(editor))};
    El shown = row().min_w(0).pad_x(8).font(13, 18).color(theme().muted_foreground).add(words);
    const ToolHint& first = editor.own<ToolHint>();
    if (first.end && first.tool == editor.tool)
        shown.opacity(ease_decelerate(window.progress({"coach", first.count}, reduced_motion() ? 80 : 240)));
    return row().fill().pad({.left = 8}).justify(End).add(shown);
}

El context_row(Editor& editor, Window& window) {
    OverflowRow options{
        .id = "ctx-actions",
        .children = context_bar(editor),
        .gap = 6,
        .start_aligned = true,
        .trailing = hint_area(editor, window)};
    options.overflow_renderer = [weak = Weak(editor)] {
        const auto alive = weak.lock();
        return alive ? context_bar(*alive) : std::vector<OverflowChild>();
    };
    return row()
        .id("context-bar")
        .pane()
        .h(44)
        .shrink(0)
        .pad_x(12)
        .items(Center)
        .bg(theme().title_bar)
        .border({.bottom = 1}, theme().border)
        .add(std::move(options));
}

std::string words_for_readers(Editor& editor) {
    const SelectionSummary& selected = selection_summary(editor);
    std::string said(selected.said.empty() ? Text(tr("Nothing is selected."))
                                           : fill(tr("Selected: {name}"), {{"name", selected.said}}));
    const auto add = [&](std::string_view more) {
        if (!more.empty()) said.append(said.ends_with('.') ? " " : ". ").append(more);
    };
    // Exports may take it alone.
    if (const OpenDocument* tab = editor.document(); tab && tab->history.state().drawing.artboards.size() > 1)
        add(active_artboard_label(tab->history));
    // Where it stands, as the inspector has it, so that arrow keys and what takes them back are heard, too. Drags are
    // heard at their end.
    if (const auto box = editor.text_edit || editor.drag ? std::nullopt : editor.selection_bounds()) {
        const Point at = measured_point(editor, *box);
        const LengthUnit unit = editor.units();
        add(fmt::format("X {}, Y {}", format_length(at.x, unit), format_length(at.y, unit)));
    }
    // Who types hears it from a notice.
    for (const Text& lack : {selected.missing, words_beyond_page(editor)})
        if (!editor.text_edit) add(lack);
    return said;
}

El canvas_area(Editor& editor, Window& window) {
    const std::string words = words_for_readers(editor);
    const El canvas =
        canvas_element(editor, window)
            .role(Role::picture, editor.document() ? std::string_view(editor.document()->title) : "", words,
                  selection_summary(editor).occasion);
    // The keys of the canvas, such as Tab, are not those of the guide above it.
    return col().fill().min_h(0).clip().add(
        with_context_menu(canvas, fill_canvas_menu), task_checklist(editor), unseen_changes(editor, window, words));
}

}  // namespace

El workspace(Editor& editor, Window& window) {
    const El center =
        col().fill().min_w(0).h(full).add(context_row(editor, window), canvas_area(editor, window), status_bar(editor));
    El main = row().fill().min_h(0);
    if (editor.panels_visible)
        main.add(tool_rail(editor), center, side_panel(editor));
    else
        main.add(center);
    return col().fill().min_h(0).add(document_tabs(editor), main);
}
