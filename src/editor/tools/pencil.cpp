// The pencil: freehand lines become clean paths.
#include "editor/new_object.h"
#include "editor/tools/freehand.h"

namespace {

Node pencil_line(const Editor& editor, const Scribble& drawn) {
    const Path line = smooth_outline(drawn);
    return {.kind = PathObject{line, FillRule::non_zero, new_line_look(editor, line)}};
}

void draw_line(Editor& editor, const Scribble& drawn) {
    if (drawn.points.size() > 1) add_new_object(editor, tr("Pencil"), pencil_line(editor, drawn));
}

struct Pencil final : CanvasTool {
    Drag press(Editor& editor, const Pointer& p) override {
        return has_editable_layer(editor) ? freehand(p, 1.5, draw_line, pencil_line) : nullptr;
    }
};

}  // namespace

extern const ToolKind pencil_tool{
    .id = "pencil",
    .command = "vector::ToolPencil",
    .keys = canvas("n"),
    .find = {"Pencil Tool"},
    .icon = "pencil",
    .label = tr("Pencil", "tool"),
    .name = tr("Pencil"),
    .description = tr("Draw freely. The line is smoothed into a clean path."),
    .hint = tr("Drag to draw. End near the start to close the shape."),
    .simple = true,
    .make = new_tool<Pencil>,
};
