#include "editor/canvas/picked.h"

#include <algorithm>

#include "document/hits.h"
#include "editor/editor.h"

std::vector<Id> objects_around(const Document& drawing, const Hit& hit) {
    std::vector<Id> ids;
    const auto way = drawing.finder.way_to(drawing.layers, hit.node);
    for (auto step = way.rbegin(); step != way.rend(); ++step) {
        ids.push_back(step->node->id);
        if (ids.back() == hit.owner) break;
    }
    return ids;
}

Id picked(const Editor& editor, const Hit& hit) {
    if (!editor.document()->isolated_group) return hit.owner;
    const std::vector<Id> ids = objects_around(editor.shown()->drawing, hit);
    const auto group = std::ranges::find(ids, *editor.document()->isolated_group);
    return group == ids.end() || group == ids.begin() ? hit.owner : *std::prev(group);
}

void leave_group_unless_inside(OpenDocument& tab) {
    if (!tab.isolated_group) return;
    const Document& drawing = tab.history.state().drawing;
    const auto is_inside = [&](Id id) {
        return std::ranges::any_of(drawing.finder.way_to(drawing.layers, id), [&](const Finder::Step& step) {
            return step.node->id == tab.isolated_group;
        });
    };
    const std::vector<Id>& selection = tab.history.selection;
    const bool is_there = is_inside(*tab.isolated_group);
    if (!is_there || (!selection.empty() && std::ranges::none_of(selection, is_inside))) tab.isolated_group.reset();
}
