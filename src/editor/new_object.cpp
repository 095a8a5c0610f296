#include "editor/new_object.h"

#include "document/commands/arrange.h"
#include "document/paints.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "raster/color_code.h"
#include "ui/toast.h"

Appearance new_object_look(const Editor& editor) {
    Appearance look;
    if (editor.fill) look = plain_fill(*editor.fill);
    if (editor.stroke) {
        Stroke stroke{.paint = Solid{*editor.stroke}};
        stroke.width = editor.stroke_width;
        look.items.push_back(std::move(stroke));
    }
    return look.items.empty() ? plain_stroke({0, 0, 0, 1}) : look;
}

Appearance new_line_look(const Editor& editor) {
    Stroke stroke{.paint = Solid{editor.stroke.value_or(editor.fill.value_or(Color{0, 0, 0, 1}))}};
    stroke.width = std::max(editor.stroke_width, 1.0);
    stroke.cap = StrokeCap::round;
    stroke.join = StrokeJoin::round;
    return {{std::move(stroke)}};
}

constexpr Tr no_layer = tr("The layer is locked or hidden. Unlock it in Layers to draw on it.");

bool has_editable_layer(const Editor& editor) {
    const OpenDocument* document = editor.document();
    if (document && editable_layer(document->history.state().drawing, document->history.active_layer)) return true;
    show_toast({.message = no_layer, .sticky = true});
    return false;
}

Result<Id> add_object(Edit& e, Node object) {
    const std::optional<Id> added = add_to_editable_layer(e.drawing(), e.active_layer, std::move(object));
    if (!added) return fail(no_layer);
    return *added;
}

void add_new_object(Editor& editor, const Text& step, Node object) {
    if (!editor.document() || !has_editable_layer(editor)) return;
    edit(editor, step, [&](Edit& e) {
        Document& drawing = e.drawing();
        if (Nodes* inside = children(object)) inside->edit_each([&](Node& child) { child.id = drawing.next_id++; });
        object.id = drawing.next_id++;
        e.selection = {*add_object(e, std::move(object))};
    });
}

void add_new_object(Editor& editor, const Text& step, NodeKind kind) {
    add_new_object(editor, step, Node{.kind = std::move(kind)});
}

namespace {
struct LentFill {
    std::uint32_t document = 0;
    std::optional<Color> color, before;
};
}  // namespace

void lend_fill(Editor& editor, const Color& color) {
    editor.own<LentFill>() = {editor.document()->number, color, editor.fill};
    editor.fill = color;
}

void take_back_fill(Editor& editor) {
    LentFill& lent = editor.own<LentFill>();
    if (!lent.color || lent.document == editor.document()->number) return;
    if (editor.fill == lent.color) editor.fill = lent.before;
    lent = {};
}
