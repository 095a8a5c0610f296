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
