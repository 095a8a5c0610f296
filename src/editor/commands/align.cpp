#include "editor/commands/align.h"

#include <algorithm>

#include "editor/commands/view.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/preferences.h"

void align(Editor& editor, AlignEdge edge) {
    AlignTarget target = editor.align_to;
    if (editor.selection().size() == 1) target = {.artboard = editor.document()->history.active_artboard};
    edit(editor, tr("Align"),
         [&](Edit& e) { align_to_target(e.drawing(), e.selection, edge, target, pattern_preference()); });
}

void center_on_artboard(Editor& editor) {
    const auto box = editor.selection_bounds();
    if (!box) return;
    const Point center = box->center();
    const std::vector<Artboard>& artboards = editor.document()->history.state().drawing.artboards;
    const auto holds = [&](const Artboard& artboard) {
        const Rect rect = upright(artboard.rect);
        return center.x >= rect.x0 && center.x < rect.x1 && center.y >= rect.y0 && center.y < rect.y1;
    };
    const auto under = std::ranges::find_if(artboards, holds);
    if (artboards.empty()) return;
    const Point to = under == artboards.end() ? active_artboard(editor).center() : under->rect.center();
    edit(editor, tr("Centre on Artboard"), [&](Edit& e) {
        transform_selection(e.drawing(), e.selection, translation(to - center), pattern_preference());
    });
}

void distribute(Editor& editor, AlignEdge edge) {
    edit(editor, tr("Even gaps"),
         [&](Edit& e) { distribute_selection(e.drawing(), e.selection, edge, pattern_preference()); });
}

void distribute_evenly(Editor& editor, Axis axis) {
    edit(editor, tr("Even gaps"), [&](Edit& e) {
        distribute_gaps(e.drawing(), e.selection, axis, editor.distribute_spacing, pattern_preference());
    });
}
