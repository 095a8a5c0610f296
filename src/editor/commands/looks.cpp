#include "editor/commands/looks.h"

#include "document/area.h"
#include "document/commands/appearance.h"
#include "document/effects/effects.h"
#include "document/selection.h"
#include "editor/commands/envelope.h"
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

static void change_effects(Editor& editor, const std::function<void(Node&, const Transform& world)>& change) {
    edit(editor, tr("Effects"),
         [&](Edit& e) { edit_nodes(e.drawing(), top_level_selection(e.drawing(), e.selection), change); });
}

void edit_effects(Editor& editor, const gui::Fn<void(std::vector<Effect>&, const LengthScale&)>& change) {
    change_effects(
        editor, [&](Node& node, const Transform& world) { change(node.effects, effect_scale(node, world)); });
}

void add_effect(Editor& editor, const Effect& effect) {
    editor.own<LastEffect>().effect = effect;
    change_effects(editor, [&](Node& node, const Transform& world) { insert_effect(node, world, effect); });
}

std::optional<Tr> why_not_shown(const Document& drawing, const Node& node, const Effect& effect) {
    if (!effect.on() || !needs_outlines(effect)) return {};
    if (bends(effect)) return why_not_bent(drawing, node);
    if (std::holds_alternative<ImageObject>(node.kind) || std::holds_alternative<Instance>(node.kind))
        return tr("Pictures and symbols have no outline that this effect could change.");
    if (!has_outlines(node)) return tr("Turn the text into shapes first.");
    if (std::holds_alternative<BrushEffect>(effect) && !has_points(node))
        return tr("A brush paints single lines. Select them inside the group.");
    return {};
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
