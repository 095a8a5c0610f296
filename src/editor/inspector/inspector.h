// The column beside the canvas that shows and changes what is selected. `inspector.cpp` lists its sections.
#pragma once

#include "editor/editor.h"

// What the sections show, found once for all of them.
struct Inspected {
    const DocumentState* shown = nullptr;
    const std::vector<Id>& selection;
    const Node* node = nullptr;         // the first of the selected objects, if it is there
    Transform world;                    // from its coordinates to the page's
    const Appearance* look = nullptr;   // its fills and strokes, if it can have any
    std::optional<Appearance> letters;  // how those that stand for a text look, if not like all of it
    bool is_part = false;               // letters selected while a text is typed, which have nothing but a fill
    std::optional<Rect> bounds;         // of all selected objects
    LengthUnit unit = LengthUnit::pixels;
    bool advanced = false;

    template <class Kind>
    const Kind* as() const {
        return node ? std::get_if<Kind>(&node->kind) : nullptr;
    }
    const Fill* fill() const;
    const Stroke* stroke() const;
    double stroke_scale() const;  // how long one point of the stroke is on the page
};

using RenderSection = gui::El (*)(Editor& editor, const Inspected& inspected);
struct Section {
    bool (*shows)(const Inspected& inspected);
    RenderSection render;
};

gui::El inspector(Editor& editor);
// Opens the inspector there. A section that has nothing to show for what is selected leaves it where it is.
void show_section(Editor& editor, RenderSection section);
