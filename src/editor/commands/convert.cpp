#include "editor/commands/convert.h"

#include "document/commands/arrange.h"
#include "document/bounds.h"
#include "document/effects/effects.h"
#include "document/selection.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "effects/rasterize.h"
#include "geometry/path_bounds.h"
#include "ui/toast.h"

namespace {

// As large as the objects' outlines. They keep their look; pictures have none.
void turn_into_shape(Editor& editor, Text step, LiveShape (*shape)(const Rect& box)) {
    edit(editor, std::move(step), [&](Edit& e) {
        for (Node* node : e.nodes()) {
            const auto outline = node_local_path(*node);
            if (!outline || outline->path.empty()) continue;
            const Appearance* look = appearance(*node);
            node->kind = ShapeObject{shape(bounds(outline->path)), look ? *look : Appearance()};
        }
    });
}

}  // namespace

void turn_into_path(Editor& editor) {
    edit(editor, tr("Turn into Path"), [](Edit& e) {
        for (Node* node : e.nodes())
            if (auto* object = std::get_if<ShapeObject>(&node->kind))
                node->kind = PathObject{shape_path(object->shape), FillRule::non_zero, std::move(object->appearance)};
    });
}
void turn_into_rectangle(Editor& editor) {
    turn_into_shape(editor, tr("Turn into Rectangle"), [](const Rect& box) -> LiveShape { return RectShape{box, {}}; });
}
void turn_into_ellipse(Editor& editor) {
    turn_into_shape(editor, tr("Turn into Ellipse"), [](const Rect& box) -> LiveShape {
        return EllipseShape{box, {}};
    });
}

void turn_into_picture(Editor& editor, int pixels_per_inch) {
    edit(editor, tr("Turn into Picture"), [&](Edit& e) {
        rasterize_objects(e.drawing(), editable_selection(e.drawing(), e.selection), pixels_per_inch / 72.0);
    });
}

void make_blend(Editor& editor) {
    if (editor.selection().size() < 2)
        return show_toast({.message = tr("Select two or more shapes to blend between.")});
    edit(editor, tr("Make Blend"), [](Edit& e) {
        e.selection = group_selection(e.drawing(), e.selection);
        for (Node* node : e.nodes()) set_node_effects(*node, {BlendEffect()});
    });
}

void release_blend(Editor& editor) {
    edit(editor, tr("Release Blend"), [](Edit& e) {
        for (Node* node : e.nodes()) {
            std::vector<Effect> effects = node_effects(*node);
            if (std::erase_if(effects,
                              [](const Effect& effect) { return std::holds_alternative<BlendEffect>(effect); }))
                set_node_effects(*node, effects);
        }
    });
}
