#include "editor/canvas/picked.h"

#include <algorithm>

#include "document/bounds.h"
#include "document/hits.h"
#include "editor/editor.h"
#include "editor/tool.h"
#include "ui/toast.h"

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

void say_if_in_group(const Editor& editor, const Pointer& p) {
    const auto hit = editor.objects().query_point(p.at, p.hit_tolerance());
    if (!hit || picked(editor, *hit) == hit->node) return;
    const std::vector<Id>& selected = editor.selection();
    if (std::ranges::find(selected, hit->node) != selected.end()) return;
    if (has_points(*find_node(editor.shown()->drawing, hit->node)->node))
        show_toast({.message = tr("These shapes are in a group. Double-click it with Select to reach their points.")});
}
