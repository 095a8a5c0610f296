#include "editor/panels/history.h"

#include "editor/commands/edit.h"
#include "editor/editor.h"
#include "editor/panels/list_row.h"
#include "gui/kit/theme.h"

using namespace gui;

static El step_row(Editor& editor, std::size_t step) {
    const History& history = editor.document()->history;
    const Text& label = history.steps[step].label;
    El shown =
        row()
            .id({"history", step})
            .h(30)
            .pad_x(10)
            .margin({.right = 8})  // room for the scroll bar
            .font(13, 18, step == history.current ? 600 : 400)
            .role(Role::list_item, label)
            .add(text(label).min_w(0).ellipsis());
    if (step > history.current) shown.color(theme().muted_foreground);
    return list_row(shown, step == history.current, on(editor, go_to_step, step));
}

El history_panel(Editor& editor) {
    constexpr std::size_t most = 300;
    const std::size_t count = editor.document()->history.steps.size();
    const auto row_at = [&editor, count](std::size_t i) { return step_row(editor, count - 1 - i); };  // newest first
    return col()
        .size(full)
        .pad({4, 0, 4, 4})
        .add(list(std::min(count, most), 30, row_at)
                 .id({"history-steps", editor.document()->number})
                 .role(Role::list, tr("History"))
                 .fill()
                 .min_h(0));
}
