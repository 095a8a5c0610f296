#include "editor/tools/growing_path.h"

#include "document/commands/arrange.h"
#include "document/tree.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/new_object.h"

std::optional<Id> GrowingPath::put(const Editor& editor, Document& drawing, const Path& drawn, bool closed) const {
    const auto found = object_ ? find_node(drawing, *object_) : std::nullopt;
    const auto from_page = found ? inverse(found->world) : std::nullopt;
    Node* const node = from_page ? find_node_mut(drawing, *object_) : nullptr;
    if (PathObject* object = node ? std::get_if<PathObject>(&node->kind) : nullptr) {
        object->path = transformed(*from_page, drawn);
        // Whoever changed its look meanwhile keeps that.
        if (closed && object->appearance == look_) object->appearance = new_object_look(editor);
        return object_;
    }
    const Appearance look = closed ? new_object_look(editor) : new_line_look(editor, drawn);
    return add_to_editable_layer(
        drawing, editor.document()->history.active_layer,
        {.id = drawing.next_id++, .kind = PathObject{drawn, FillRule::non_zero, look}});
}

void GrowingPath::keep(Editor& editor, const Path& drawn, bool closed) {
    if (drawn == kept_ || !has_editable_layer(editor)) return;
    edit(editor, tr("Draw line"), [&](Edit& e) {
        const std::optional<Id> before = object_;
        object_ = put(editor, e.drawing(), drawn, closed);
        if (object_ != before) look_ = *appearance(*find_node(e.drawing(), *object_)->node);
        e.selection = {*object_};
    });
    kept_ = drawn;
}
