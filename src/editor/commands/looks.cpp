#include "editor/commands/looks.h"

#include "document/commands/appearance.h"
#include "editor/editor.h"

void edit_effects(Editor& editor, const gui::Fn<void(std::vector<Effect>&)>& change) {
    edit(editor, tr("Effects"), [&](Edit& e) {
        for (Node* node : e.nodes()) {
            change(node->effects);
            if (node->effects.size() > most_effects) node->effects.resize(most_effects);
        }
    });
}

void edit_looks(Editor& editor, Text step, const gui::Fn<void(Appearance&)>& change) {
    edit(editor, std::move(step), [&](Edit& e) {
        for (Node* node : e.nodes()) update_appearances(*node, [&](Appearance& look) { change(look); });
    });
}
