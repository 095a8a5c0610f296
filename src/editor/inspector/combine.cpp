#include "editor/inspector/combine.h"

#include <fmt/format.h>

#include "editor/actions.h"
#include "editor/commands/combine.h"
#include "editor/controls/rows.h"

using namespace gui;

namespace {

struct Command {
    const char *id, *icon;
    Tr label, help;
    const char *known_as, *action;
    std::optional<CompoundOp> live = {};  // with Alt
};
constexpr Command commands[] = {
    {"combine-unite", "squares-unite", tr("Join", "shapes"), tr("Merge the selected shapes into one."), "Unite",
     "vector::Unite", CompoundOp::unite},
    {"combine-minus", "squares-subtract", tr("Cut out"), tr("The top shapes cut holes in the one at the bottom."),
     "Minus Front", "vector::MinusFront", CompoundOp::minus_front},
    {"combine-intersect", "squares-intersect", tr("Overlap", "of shapes"),
     tr("Keep only where all the shapes overlap."), "Intersect", "vector::Intersect", CompoundOp::intersect},
    {"combine-exclude", "squares-exclude", tr("Exclude", "overlap"),
     tr("Keep everything except where the shapes overlap."), "Exclude", "vector::Exclude", CompoundOp::exclude},
    {"combine-divide", "layout-grid", tr("Split", "shapes"), tr("Cut the shapes into every piece their outlines make."),
     "Divide", "vector::Divide"},
    {"combine-minus-back", "squares-subtract", tr("From top", "cut out"),
     tr("The shapes below cut holes in the one on top."), "Minus Back", "vector::MinusBack"},
};
constexpr std::size_t for_everyone = 4;  // the others are for those who work with everything

Button button(Editor& editor, const Command& command) {
    Button button{
        .id = command.id,
        .label = command.label,
        .icon = {command.icon},
        .action = action(command.action),
        .tooltip = action_named(command.action).label,
        .tooltip_detail =
            fmt::format("{} {}", command.help.text(), fill(tr("Also called: {name}."), {{"name", command.known_as}}))};
    if (command.live)
        button.on_click = [editor = Weak(editor), &command](Click& click, Window& window) {
            const Entity<Editor> alive = editor.lock();
            if (alive && click.alt)
                edit(*alive, tr("Keep shapes editable"), [&](Edit& e) { return combine_live(e, *command.live); });
            else
                window.dispatch(action(command.action));
        };
    return button;
}

void set_keep_editable(Editor& editor, bool keep) {
    editor.own<CombineOptions>().keeps_editable = keep;
    editor.notify();
}

}  // namespace

Button effects_to_objects_button(ElementId id) {
    return {.id = std::move(id),
            .label = tr("Turn Effects into Objects"),
            .action = action("vector::ExpandAppearance"),
            .tooltip = tr("Turn Effects into Objects"),
            .tooltip_detail = tr("What the effects show becomes plain shapes and pictures you can edit. Pro term: "
                                 "Expand Appearance.")};
}

El combine_section(Editor& editor, const Inspected& inspected) {
    const std::span<const Command> shown =
        std::span(commands).first(inspected.advanced ? std::size(commands) : for_everyone);
    const Tip tip{tr("Keep shapes editable"),
                  tr("Combines the shapes only on screen: each one can still be moved and changed, and Turn Effects "
                     "into Objects makes it final. Pro term: compound shape. Alt-click a button does the same.")};
    El section =
        panel_section(tr("Combine shapes"))
            .add(grid(2).gap(6).each(shown, [&](const Command& command) { return button(editor, command); }),
                 row()
                     .id("combine-live-tip")
                     .items(Center)
                     .gap(8)
                     .tooltip(tip)
                     .add(Switch{.id = "combine-live",
                                 .on = editor.own<CombineOptions>().keeps_editable || live_combination(editor),
                                 .on_change = on(editor, set_keep_editable),
                                 .name = tr("Keep shapes editable")},
                          text(tr("Keep shapes editable")).font(13, 18)));
    if (live_combination(editor))
        section.add(
            text(tr("Combined, still editable")).font(13, 18), row().add(effects_to_objects_button("combine-expand")));
    return section;
}
