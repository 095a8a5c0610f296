#include "editor/inspector/inspector.h"

#include <span>

#include "document/tree.h"
#include "editor/preferences.h"

using namespace gui;

namespace {

// From top to bottom.
std::span<const Section> sections() { return {}; }

Inspected inspect(const Editor& editor) {
    Inspected inspected{.shown = editor.shown(),
                        .selection = editor.selection(),
                        .bounds = editor.selection_bounds(),
                        .unit = editor.units(),
                        .advanced = preferences().advanced};
    if (inspected.shown && !inspected.selection.empty())
        if (const auto found = find_node(inspected.shown->drawing, inspected.selection.front()))
            inspected.node = found->node;
    return inspected;
}

}  // namespace

El inspector(Editor& editor) {
    const Inspected inspected = inspect(editor);
    El all = col();
    for (const Section& section : sections())
        if (section.shows(inspected)) all.add(section.render(editor, inspected));
    return all;
}
