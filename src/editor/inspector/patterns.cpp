#include "editor/inspector/patterns.h"

#include <fmt/format.h>

#include "document/commands/patterns.h"
#include "editor/edit.h"
#include "editor/inspector/mixer.h"
#include "editor/labels.h"
#include "effects/expand.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "ui/fit_label.h"
#include "ui/help_section.h"
#include "ui/looks.h"
#include "ui/toast.h"

using namespace gui;

namespace {

// In the order of ReadyPattern.
constexpr Tr ready_patterns[] = {tr("Checkerboard"), tr("Dots"), tr("Grid", "pattern"), tr("Stripes")};

// ---- Changes

void fill_with(Edit& e, Id pattern) {
    for (Node* node : e.nodes()) fill_with_pattern(*node, pattern);
}

void fill_with_ready(Editor& editor, ReadyPattern kind) {
    const Color color = editor.fill.value_or(Color());
    const std::string name =
        fmt::format("{} {}", ready_patterns[static_cast<std::size_t>(kind)].text(), color_code(color));
    edit(editor, tr("Pattern"), [&](Edit& e) { fill_with(e, ready_pattern(e.drawing(), kind, color, name)); });
}

std::string numbered(std::size_t number) { return fill(tr("Pattern {n}"), {{"n", std::to_string(number)}}); }

void make_from_selection(Editor& editor) {
    const auto make = [](Edit& e) {
        if (const auto tile = shown_bounds(e.drawing(), e.selection))
            make_pattern(e.drawing(), e.selection, *tile, numbered(e.drawing().patterns.size() + 1));
    };
    if (edit(editor, tr("Pattern"), make))
        show_toast({.message = tr("The pattern is ready under Patterns."), .symbol = {"circle-check"}});
}

// ---- Controls

El pattern_row(ElementId id, const Text& name, Press fill) {
    const Hsla ink = theme().foreground;
    El all =
        row()
            .id(std::move(id))
            .h(28)
            .shrink(0)
            .min_w(0)
            .max_w(full)
            .pad_x(8)
            .items(Center)
            .radius(6)
            .border(1, theme().border)
            .font(13, 18)
            .cursor(Cursor::hand)
            .role(Role::button, name)
            .hover(look().bg(ink.alpha(0.07f)))
            .pressed(look().bg(ink.alpha(0.12f)))
            .focus_ring(keyboard_ring())
            .add(FitLabel{"label", name});
    return on_press(all, std::move(fill));
}

El saved_row(Editor& editor, std::size_t at, const PatternDef& pattern, bool is_shown) {
    const std::string name = pattern.name.empty() ? numbered(at + 1) : shown_name(pattern.name);
    El all = pattern_row({"pattern-saved", at}, name, on_edit(editor, tr("Pattern"), fill_with, pattern.id));
    return is_shown ? all.bg(theme().foreground.alpha(0.1f)).checked(true) : all;
}

}  // namespace

El patterns_section(Editor& editor, const Inspected& inspected) {
    const Fill* fill = inspected.fill();
    const PatternPaint* shown = fill ? std::get_if<PatternPaint>(&fill->paint) : nullptr;
    El ready = row().wrap().gap(4), saved = row().wrap().gap(4);
    for (std::size_t kind = 0; kind != std::size(ready_patterns); ++kind)
        ready.add(pattern_row({"pattern-ready", kind}, ready_patterns[kind],
                              on(editor, fill_with_ready, static_cast<ReadyPattern>(kind))));
    for (std::size_t at = 0; const Shared<PatternDef>& pattern : inspected.shown->drawing.patterns)
        saved.add(saved_row(editor, at++, *pattern, shown && shown->pattern == pattern->id));
    saved.add(Button{
        .id = "pattern-make",
        .label = tr("Make pattern"),
        .icon = {"plus"},
        .on_click = on(editor, make_from_selection),
        .tooltip = tr("Make pattern"),
        .tooltip_detail = tr("Turns copies of the selected objects into a pattern you can fill other "
                             "shapes with. The objects stay as they are.")});
    return col().add(HelpSection{
        .id = "patterns",
        .title = tr("Patterns"),
        .body = tr("Fills the selection with a repeating pattern. The ready ones use the "
                   "current fill colour; Make pattern repeats the selected objects. Pro "
                   "term: Pattern swatch."),
        .children = {ready, saved}});
}
