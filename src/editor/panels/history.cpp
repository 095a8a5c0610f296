#include "editor/panels/history.h"

#include "editor/commands/edit.h"
#include "editor/editor.h"
#include "gui/kit/theme.h"
#include "ui/colors.h"
#include "ui/looks.h"

using namespace gui;

static El step_row(Editor& editor, std::size_t step) {
    const Theme& t = theme();
    const History& history = editor.document()->history;
    const bool is_current = step == history.current;
    El shown = row()
                   .id({"history", step})
                   .h(30)
                   .pad_x(10)
                   .items(Center)
                   .radius(6)
                   .font(13, 18)
                   .cursor(Cursor::hand)
                   .focus_ring(keyboard_ring())
                   .role(Role::list_item, history.steps[step].label)
                   .checked(is_current)
                   .add(text(history.steps[step].label).min_w(0).ellipsis());
    if (step > history.current) shown.color(t.muted_foreground);
    if (is_current)
        shown.weight(600).bg(colors().accent_tint);
    else
        shown.hover(look().bg(t.foreground.alpha(0.05f)));
    return on_press(shown, on(editor, go_to_step, step));
}

El history_panel(Editor& editor) {
    constexpr std::size_t most = 300;
    const std::size_t count = editor.document()->history.steps.size();
    const auto row_at = [&editor, count](std::size_t i) { return step_row(editor, count - 1 - i); };  // newest first
    return col().size(full).pad(4).add(list(std::min(count, most), 30, row_at)
                                           .id({"history-steps", editor.document()->number})
                                           .role(Role::list, tr("History"))
                                           .fill()
                                           .min_h(0));
}
