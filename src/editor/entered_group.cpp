#include "editor/entered_group.h"

#include <algorithm>

#include "document/area.h"
#include "document/tree.h"
#include "editor/editor.h"

namespace {

struct AtWork {
    Document shown, unbent;
    std::optional<Id> group;
};

Document unbent(Document drawing, Id group) {
    for (const Finder::Step& step : drawing.finder.way_to(drawing.layers, group)) {
        if (!bent_into(*step.node)) continue;
        for (Effect& effect : find_node_mut(drawing, step.node->id)->effects)
            if (std::holds_alternative<EnvelopeEffect>(effect)) effect.set_on(false);
    }
    return drawing;
}

}  // namespace

const Document& drawing_at_work(const Editor& editor) {
    const Document& shown = editor.shown()->drawing;
    const std::optional<Id> group = editor.document()->isolated_group;
    if (!group) return shown;
    AtWork& last = editor.document()->own<AtWork>();
    if (last.group != group || last.shown != shown) last = {shown, unbent(shown, *group), group};
    return last.unbent;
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
    const auto group = find_node(drawing, *tab.isolated_group);
    const bool is_there = group && children(*group->node);  // it may have become a copy of a symbol
    if (!is_there || (!selection.empty() && std::ranges::none_of(selection, is_inside))) tab.isolated_group.reset();
}
