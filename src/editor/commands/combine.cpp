#include "editor/commands/combine.h"

#include <algorithm>

#include "document/commands/arrange.h"
#include "document/commands/path_commands.h"
#include "document/selection.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "ui/toast.h"

namespace {

Tr step_of(CombineOp op) {
    switch (op) {
        case CombineOp::unite: return tr("Join Shapes");
        case CombineOp::minus_front: return tr("Cut Out");
        case CombineOp::minus_back: return tr("Cut Out from Top");
        case CombineOp::intersect: return tr("Keep Overlap");
        case CombineOp::exclude: return tr("Remove Overlap");
        case CombineOp::divide: return tr("Split into Pieces");
        case CombineOp::trim: return tr("Remove Hidden Parts");
        case CombineOp::merge: return tr("Merge Same Colours");
        case CombineOp::crop: return tr("Crop to Top Shape");
        case CombineOp::outline: return tr("Split into Outlines");
    }
    return {};
}

std::optional<CompoundOp> live_form(CombineOp op) {
    switch (op) {
        case CombineOp::unite: return CompoundOp::unite;
        case CombineOp::minus_front: return CompoundOp::minus_front;
        case CombineOp::intersect: return CompoundOp::intersect;
        case CombineOp::exclude: return CompoundOp::exclude;
        case CombineOp::minus_back:
        case CombineOp::divide:
        case CombineOp::trim:
        case CombineOp::merge:
        case CombineOp::crop:
        case CombineOp::outline: return {};
    }
    return {};
}

std::optional<CompoundOp> combination_of(const Document& drawing, Id id) {
    const auto found = find_node(drawing, id);
    if (!found) return {};
    for (const Effect& effect : node_effects(*found->node))
        if (const auto* compound = std::get_if<CompoundEffect>(&effect); compound && compound->on) return compound->op;
    return {};
}

}  // namespace

std::optional<CompoundOp> live_combination(const Editor& editor) {
    if (editor.selection().size() != 1) return {};
    return combination_of(editor.shown()->drawing, editor.selection()[0]);
}

void combine(Editor& editor, CombineOp op) {
    const std::size_t count = editor.selection().size();
    const auto live = live_form(op);
    if (live && (live_combination(editor) || (editor.keep_shapes_editable && count > 1)))
        return combine_live(editor, *live);
    if (count < 2) return show_toast({.message = tr("Select two or more shapes to combine them.")});
    edit(editor, step_of(op), [&](Edit& e) { e.selection = combine_selection(e.drawing(), e.selection, op); });
}

void combine_live(Editor& editor, CompoundOp op) {
    edit(editor, tr("Keep shapes editable"), [&](Edit& e) {
        std::vector<Id> ids = editable_selection(e.drawing(), e.selection);
        if (ids.size() > 1)
            ids = group_selection(e.drawing(), ids);
        else if (ids.empty() || !combination_of(e.drawing(), ids[0]))
            return;
        Node& group = *find_node_mut(e.drawing(), ids.at(0));
        std::vector<Effect> effects = node_effects(group);
        std::erase_if(effects, [](const Effect& each) { return std::holds_alternative<CompoundEffect>(each); });
        effects.insert(effects.begin(), CompoundEffect{op});
        set_node_effects(group, effects);
        e.selection = ids;
    });
}
