#include "editor/commands/colors.h"

#include "document/commands/appearance.h"
#include "document/selection.h"
#include "editor/edit.h"
#include "editor/inspector/fill.h"

void use_default_colors(Editor& editor) {
    constexpr Color white{1, 1, 1, 1}, black{0, 0, 0, 1};
    editor.fill = white;
    editor.stroke = black;
    editor.stroke_width = 1;
    edit(editor, tr("White Fill, Black Stroke"), [&](Edit& e) {
        set_selection_fill(e.drawing(), e.selection, white);
        set_selection_stroke(e.drawing(), e.selection, black);
        set_selection_stroke_width(e.drawing(), e.selection, 1);
    });
    editor.notify();
}

void swap_colors(Editor& editor) {
    if (editor.selection().empty()) {
        std::swap(editor.fill, editor.stroke);
        return editor.notify();
    }
    edit(editor, tr("Swap Fill and Stroke"), [](Edit& e) {
        for (Node* node : e.nodes()) update_appearances(*node, swap_fill_and_stroke);
    });
}

void use_no_fill(Editor& editor) {
    if (editor.fill) editor.last_fill = *std::exchange(editor.fill, {});
    remove_fill(editor);
    editor.notify();
}

void fill_with_color(Editor& editor) {
    if (!editor.fill) editor.fill = editor.last_fill;
    set_fill_kind(editor, FillKind::color);
    editor.notify();
}
