#include "editor/commands/looks.h"

#include "document/commands/appearance.h"
#include "document/effects/effects.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "ui/toast.h"

namespace {

struct LastEffect {
    std::optional<Effect> effect;
};

void change_looks(Edit& e, const ChangeLook& change) {
    update_appearances(e.drawing(), e.selection, [&](Appearance& look, double scale) { change(look, scale); });
}

}  // namespace

void edit_effects(Editor& editor, const gui::Fn<void(std::vector<Effect>&)>& change) {
    edit(editor, tr("Effects"), [&](Edit& e) {
        for (Node* node : e.nodes()) change(node->effects);
    });
}

void add_effect(Editor& editor, const Effect& effect) {
    editor.own<LastEffect>().effect = effect;
    edit_effects(editor, [&](std::vector<Effect>& effects) { insert_effect(effects, effect); });
}

void add_last_effect(Editor& editor) {
    const std::optional<Effect> last = editor.own<LastEffect>().effect;
    if (!last) return show_toast({.message = tr("Add an effect in the Design panel first.")});
    add_effect(editor, *last);
}

void edit_looks(Editor& editor, Text step, const ChangeLook& change) {
    edit(editor, std::move(step), [&](Edit& e) { change_looks(e, change); });
}

void preview_looks(Editor& editor, const ChangeLook& change) {
    preview(editor, [&](Edit& e) { change_looks(e, change); });
}
