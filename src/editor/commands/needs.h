// What commands need to have selected. Those that would do nothing are grey.
#pragma once

#include <algorithm>

#include "document/tree.h"
#include "editor/editor.h"

template <std::size_t count>
bool has_selected(const Editor& editor) {
    return editor.selection().size() >= count;
}

template <bool suits(const Node&)>
bool any_suits(const DocumentState& state, const std::vector<Id>& selection) {
    constexpr std::size_t most = 1000;  // of more, people don't wait for the answer
    return selection.size() > most || std::ranges::any_of(selection, [&](Id id) {
               const auto found = find_node(state.drawing, id);
               return found && suits(*found->node);
           });
}
// At least one object of which suits(node) is true. A drag doesn't change the answer, so it is found once.
template <bool suits(const Node&)>
bool selects(const Editor& editor) {
    if (!editor.document()) return false;
    const History& history = editor.document()->history;
    return editor.found<any_suits<suits>>(&history.state(), history.selection);
}
