// The tool that joins and removes parts of overlapping shapes.
#include <algorithm>

#include "document/bounds.h"
#include "document/commands/path_commands.h"
#include "editor/edit.h"
#include "editor/tools/freehand.h"
#include "geometry/path_bounds.h"

namespace {

bool crosses(const Scribble& drawn, const FilledPath& piece) {
    constexpr double step = 2;  // pixels: fast hands leave points far apart
    const Rect box = bounds(piece.path);
    const auto is_inside = [&](Point at) { return contains(box, at) && contains(piece.path, piece.rule, at); };
    for (std::size_t i = 1; i < drawn.points.size(); ++i) {
        const Point from = drawn.points[i - 1], to = drawn.points[i];
        const int steps = static_cast<int>(std::ceil(drawn.press.pixels(from, to) / step));
        for (int k = 0; k != steps; ++k)
            if (is_inside(lerp(from, to, static_cast<double>(k) / steps))) return true;
    }
    return is_inside(drawn.points.back());
}

// Takes the selected shapes apart, and joins or removes the pieces that the line crosses.
Result<void> build(Edit& e, const Scribble& drawn) {
    if (e.selection.size() < 2)
        return fail(tr("Select the overlapping shapes first, then drag across the parts to join."));
    const std::vector<Id> divided = combine_selection(e.drawing(), e.selection, CombineOp::divide);
    if (divided == e.selection) return {};
    e.selection = divided;
    std::vector<Id> crossed;
    for (const auto& piece : *children(*find_node(e.drawing(), divided[0])->node))
        if (crosses(drawn, *node_world_path(e.drawing(), piece->id))) crossed.push_back(piece->id);
    if (drawn.press.alt)
        remove_nodes(e.drawing(), crossed);
    else
        combine_selection(e.drawing(), crossed, CombineOp::unite);
    return {};
}

void build_shapes(Editor& editor, const Scribble& drawn) {
    edit(editor, tr("Combine shapes"), [&](Edit& e) { return build(e, drawn); });
}

struct ShapeBuilder final : CanvasTool {
    Drag press(Editor&, const Pointer& p) override { return freehand(p, 2, build_shapes); }
};

}  // namespace

extern const ToolKind shape_builder_tool{
    .id = "builder",
    .command = "vector::ToolShapeBuilder",
    .keys = canvas("shift-m"),
    .find = {131, "Shape Builder Tool"},
    .icon = "combine",
    .label = tr("Combine", "tool"),
    .name = tr("Combine shapes"),
    .description =
        tr("Drag across overlapping shapes to join them. Hold Alt to cut parts away. Also called: Shape Builder."),
    .hint = tr("Drag across the parts to join. Hold Alt to remove parts."),
    .simple = true,
    .make = new_tool<ShapeBuilder>,
};
