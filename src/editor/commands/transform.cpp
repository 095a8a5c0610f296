#include "editor/commands/transform.h"

#include "document/bounds.h"
#include "editor/actions.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/preferences.h"

void transform_selected(Editor& editor, Text step, const Transform& by) {
    edit(editor, std::move(step),
         [&](Edit& e) { transform_selection(e.drawing(), e.selection, by, pattern_preference()); });
    editor.own<LastMove>().by = by;
}

static std::optional<Transform> transform_around_center(Edit& e, const Transform& by) {
    const auto box = selection_bounds(e.drawing(), e.selection, Extent::geometric);
    if (!box) return {};
    const Transform around = translation(box->center()) * by * translation(-box->center());
    transform_selection(e.drawing(), e.selection, around, pattern_preference());
    return around;
}

std::optional<Transform> flip(Edit& e, Axis axis) {
    return transform_around_center(e, axis == Axis::x ? Transform{-1, 0, 0, 1} : Transform{1, 0, 0, -1});
}
std::optional<Transform> quarter_turn(Edit& e) { return transform_around_center(e, {0, -1, 1, 0}); }

template <auto f, auto... arguments>
static constexpr auto moves = +[](Editor& editor, const Action& row, std::size_t) {
    edit(editor, row.step, [&](Edit& e) {
        if (const auto done = f(e, arguments...)) editor.own<LastMove>().by = done;
    });
};
static void repeat_last_move(Editor& editor) {
    transform_selected(editor, tr("Repeat move"), *editor.own<LastMove>().by);
}
static bool can_repeat(const Editor& editor) { return editor.own<LastMove>().by && has_selection(editor); }

std::span<const Action> transform_actions() {
    static constexpr Action rows[] = {
        {"vector::TransformAgain",
         tr("Repeat Last Move"),
         canvas("ctrl-d"),
         {"Transform Again"},
         runs<repeat_last_move>,
         can_repeat},
        {"vector::FlipHorizontal",
         tr("Flip Left to Right"),
         {},
         {"Reflect"},
         moves<flip, Axis::x>,
         has_selection,
         tr("Flip")},
        {"vector::FlipVertical",
         tr("Flip Top to Bottom"),
         {},
         {"Reflect"},
         moves<flip, Axis::y>,
         has_selection,
         tr("Flip")},
        {"vector::Rotate90",
         tr("Rotate a Quarter Turn"),
         {},
         {"Rotate"},
         moves<quarter_turn>,
         has_selection,
         tr("Rotate")},
    };
    return rows;
}
