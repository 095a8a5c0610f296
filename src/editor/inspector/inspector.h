// The column beside the canvas that shows and changes what is selected. `inspector.cpp` lists its sections.
#pragma once

#include "editor/editor.h"

// What the sections show, found once for all of them.
struct Inspected {
    const DocumentState* shown = nullptr;  // none without a document
    const std::vector<Id>& selection;
    const Node* node = nullptr;        // the first of the selected objects, if it is there
    const Appearance* look = nullptr;  // its fills and strokes, if it can have any
    std::optional<Rect> bounds;        // of all selected objects
    LengthUnit unit = LengthUnit::pixels;
    bool advanced = false;

    template <class Kind>
    const Kind* as() const {
        return node ? std::get_if<Kind>(&node->kind) : nullptr;
    }
    const Fill* fill() const;
    const Stroke* stroke() const;
};

struct Section {
    bool (*shows)(const Inspected& inspected);
    gui::El (*render)(Editor& editor, const Inspected& inspected);
};

gui::El inspector(Editor& editor);

// Runs the change with the selection as it was in that document. Nothing happens when another one is shown.
void with_selection(Editor& editor, std::uint32_t document, const std::vector<Id>& selection,
                    const gui::Fn<void()>& change);

// Like `on`, for fields. Typing can end with a click that selects other objects: the value is still for those that the
// field showed.
template <class F, class... Values>
auto on_selected(Editor& editor, F f, Values... values) {
    const std::uint32_t document = editor.document() ? editor.document()->number : 0;
    return on(editor, [=, selection = editor.selection()](Editor& editor, double typed) {
        with_selection(editor, document, selection, [&] { f(editor, values..., typed); });
    });
}
