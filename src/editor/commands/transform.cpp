#include "editor/commands/transform.h"

#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/preferences.h"

void transform_selected(Editor& editor, Text step, const Transform& by) {
    edit(editor, std::move(step),
         [&](Edit& e) { transform_selection(e.drawing(), e.selection, by, pattern_preference()); });
    editor.last_transform = by;
}

static void transform_around_center(Editor& editor, Text step, const Transform& by) {
    const auto box = editor.selection_bounds();
    if (!box) return;
    const Point center = box->center();
    transform_selected(editor, std::move(step), translation(center) * by * translation(-center));
}

void flip(Editor& editor, Axis axis) {
    transform_around_center(editor, tr("Flip"), axis == Axis::x ? Transform{-1, 0, 0, 1} : Transform{1, 0, 0, -1});
}

void quarter_turn(Editor& editor) { transform_around_center(editor, tr("Rotate"), {0, -1, 1, 0}); }

void repeat_last_move(Editor& editor) {
    if (editor.last_transform) transform_selected(editor, tr("Repeat move"), *editor.last_transform);
}
