#include "editor/inspector/symbols.h"

#include <fmt/format.h>

#include <unordered_set>

#include "document/commands/symbols.h"
#include "document/references.h"
#include "editor/actions.h"
#include "editor/canvas/snap.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "editor/labels.h"
#include "effects/expand.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "ui/colors.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

void place(Editor& editor, Id symbol) {
    const Point middle = editor.view().to_document(editor.view().size() / 2);
    edit(editor, tr("Place"), [&](Edit& e) {
        const std::vector<Id> placed = place_symbol_instance(e.drawing(), e.active_layer, symbol, middle);
        if (placed.empty()) return;
        rest_on_pixels(e.drawing(), *find_node_mut(e.drawing(), placed[0]));
        e.selection = placed;
    });
}
void replace_with_selection(Editor& editor, Id symbol) {
    const History& history = editor.document()->history;
    const auto instance_before = [&](Id object) -> const Node* {
        for (std::size_t step = history.current; step-- != 0;) {
            const Document& drawing = history.steps[step].state.drawing;
            const auto found = find_node(drawing, object);
            if (!found || !find_symbol(drawing, symbol)) break;  // an earlier symbol may have had the same id
            const Instance* instance = std::get_if<Instance>(&found->node->kind);
            if (instance && instance->symbol == symbol) return found->node;
        }
        return nullptr;
    };
    edit(editor, tr("Replace with selection"),
         [&](Edit& e) { e.selection = redefine_symbol(e.drawing(), symbol, e.selection, instance_before); });
}
void remove(Edit& e, Id symbol) {
    delete_symbol(e.drawing(), symbol, keep_first_effects);
    e.selection.clear();
}

struct Copies {
    std::unordered_map<Id, std::size_t> counts;  // by symbol
    std::unordered_set<Id> inner;                // shown in other symbols and in patterns
    std::unordered_set<Id> selected;             // the symbols of selected ones
    std::unordered_set<Id> held;                 // also of those in selected groups

    Text label(Id symbol) const {
        const auto count = counts.find(symbol);
        if (count != counts.end()) return tr_count("{n} copy", "{n} copies", count->second);
        return inner.contains(symbol) ? Text(tr("In use")) : tr_count("{n} copy", "{n} copies", 0);
    }
};
Copies find_copies(const DocumentState& state, const std::vector<Id>& selection) {
    Copies copies{.counts = count_symbol_instances(state.drawing), .inner = {}, .selected = {}, .held = {}};
    const auto add_all = [](const Node& node, std::unordered_set<Id>& symbols) {
        visit_all(node, [&](const Node& part) {
            visit_references(
                part, [&](Id symbol) { symbols.insert(symbol); }, [](Id) {});
        });
    };
    const auto add_inner = [&](const auto& definitions) {
        for (const auto& definition : definitions)
            for (const Shared<Node>& child : definition->children) add_all(*child, copies.inner);
    };
    add_inner(state.drawing.symbols);
    add_inner(state.drawing.patterns);
    if (!copies.counts.empty())
        for (const Id id : selection) {
            const auto found = find_node(state.drawing, id);
            if (!found) continue;
            if (const Instance* instance = std::get_if<Instance>(&found->node->kind))
                copies.selected.insert(instance->symbol);
            add_all(*found->node, copies.held);
        }
    return copies;
}

El symbol_row(Editor& editor, const Symbol& symbol, const std::string& name, const Copies& copies, bool can_replace) {
    const auto id = [&](const char* part) { return fmt::format("symbol-{}{}", part, symbol.id); };
    El all = row().id(id("")).role(Role::group, name).h(32).gap(4).items(Center).radius(6);
    if (copies.selected.contains(symbol.id)) all.bg(colors().accent_tint);
    all.add(
        icon("component", 14).shrink(0), text(name).font(13, 18).fill().min_w(0).ellipsis(),
        text(copies.label(symbol.id)).font(12, 16).shrink(0).color(theme().muted_foreground),
        IconButton{.id = id("place-"),
                   .icon = {"plus"},
                   .tip = {tr("Place"), tr("Puts a linked copy in the middle of the view. Pro term: Place "
                                           "Symbol Instance.")},
                   .on_click = on(editor, place, symbol.id)});
    if (can_replace && !copies.held.contains(symbol.id))  // which can't become a part of itself
        all.add(IconButton{
            .id = id("replace-"),
            .icon = {"replace"},
            .tip = {tr("Replace with selection"),
                    tr("Every copy of this symbol changes to what is selected. Pro term: Redefine "
                       "Symbol.")},
            .on_click = on(editor, replace_with_selection, symbol.id)});
    return all.add(IconButton{
        .id = id("delete-"),
        .icon = {"trash"},
        .tip = {tr("Delete symbol"), tr("Its copies stay as ordinary groups.")},
        .on_click = on_edit(editor, tr("Delete symbol"), remove, symbol.id)});
}

}  // namespace

El symbols_section(Editor& editor, const Inspected& inspected) {
    const Copies& copies = editor.found<find_copies>();
    const bool selected = !inspected.selection.empty();
    El section = panel_section(tr("Symbols"));
    std::unordered_map<std::string, int> names;  // those that come from other drawings may be there already
    for (const Shared<Symbol>& symbol : inspected.shown->drawing.symbols) {
        std::string name = shown_name(symbol->name);
        if (const int number = ++names[name]; number > 1) name += fmt::format(" ({})", number);
        section.add(symbol_row(editor, *symbol, name, copies, selected && copies.selected.empty()));
    }
    if (inspected.shown->drawing.symbols.empty())
        section.add(text(tr("Turn something you use often into a symbol: place it many times and change every copy at "
                            "once."))
                        .font(12, 16)
                        .color(theme().muted_foreground));
    if (!selected) return section;
    El buttons = row().wrap().gap(4).add(Button{
        .id = "symbol-new",
        .label = tr("Turn into Symbol"),
        .icon = {"component"},
        .action = action("vector::NewSymbol"),
        .tooltip = tr("Turn into Symbol"),
        .tooltip_detail = tr("The selection becomes a symbol and this copy stays linked to it. Pro term: New "
                             "Symbol (F8).")});
    if (!copies.selected.empty())
        buttons.add(Button{
            .id = "symbol-break",
            .label = tr("Unlink from Symbol"),
            .icon = {"unlink"},
            .action = action("vector::BreakSymbol"),
            .tooltip = tr("Unlink from Symbol"),
            .tooltip_detail = tr("This copy becomes an ordinary group you can change on its own. Pro "
                                 "term: Break Link to Symbol.")});
    return section.add(buttons);
}
