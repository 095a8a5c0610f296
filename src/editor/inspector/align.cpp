#include "editor/inspector/align.h"

#include <algorithm>

#include "document/commands/transform.h"
#include "editor/actions.h"
#include "editor/commands/align.h"
#include "editor/controls/rows.h"
#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "gui/kit/theme.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

constexpr double first_gap = 10;  // points

struct Command {
    const char *id, *icon, *action;
    Tr help;
};
constexpr Command align_commands[] = {
    {"align-left", "align-start-vertical", "vector::AlignLeft",
     tr("Line up the left edges. With one shape, aligns it to the artboard.")},
    {"align-hcenter", "align-center-vertical", "vector::AlignHCenter",
     tr("Line up the centres, left to right. With one shape, centres it on the artboard.")},
    {"align-right", "align-end-vertical", "vector::AlignRight", tr("Line up the right edges.")},
    {"align-top", "align-start-horizontal", "vector::AlignTop", tr("Line up the top edges.")},
    {"align-vcenter", "align-center-horizontal", "vector::AlignVCenter", tr("Line up the middles, top to bottom.")},
    {"align-bottom", "align-end-horizontal", "vector::AlignBottom", tr("Line up the bottom edges.")},
};
constexpr Command gap_commands[] = {
    {"distribute-h", "align-horizontal-distribute-center", "vector::DistributeH",
     tr("Space the objects out so the gaps between them are the same. Also called: Distribute Spacing.")},
    {"distribute-v", "align-vertical-distribute-center", "vector::DistributeV",
     tr("Space the objects from top to bottom with equal gaps.")},
};
constexpr Tr edges_help =
    tr("The first and last stay; the ones between move so the chosen edges are the same distance apart. Pro term: "
       "Distribute Objects.");
constexpr Command edge_commands[] = {
    {"distribute-left", "align-horizontal-distribute-start", "vector::DistributeLeft", edges_help},
    {"distribute-hcenter", "align-horizontal-distribute-center", "vector::DistributeHCenter", edges_help},
    {"distribute-right", "align-horizontal-distribute-end", "vector::DistributeRight", edges_help},
    {"distribute-top", "align-vertical-distribute-start", "vector::DistributeTop", edges_help},
    {"distribute-vcenter", "align-vertical-distribute-center", "vector::DistributeVCenter", edges_help},
    {"distribute-bottom", "align-vertical-distribute-end", "vector::DistributeBottom", edges_help},
};

// With a line between those for across and those for down.
El buttons(std::span<const Command> commands) {
    El all = row().items(Center).gap(2).margin({.left = -8});
    for (std::size_t i = 0; i != commands.size(); ++i) {
        const Command& command = commands[i];
        if (commands.size() > 2 && 2 * i == commands.size())
            all.add(row().size(1, 18).margin({.right = 4, .left = 4}).bg(theme().border));
        all.add(IconButton{
            .id = command.id,
            .icon = {command.icon},
            .tip = {.title = action_named(command.action).label, .description = command.help},
            .action = action(command.action)});
    }
    return all;
}

// Objects line up with each other when the chosen one is not among them, or the artboard is gone.
AlignTo align_to(const Editor& editor) {
    const AlignTarget& target = editor.document()->own<AlignTarget>();
    if (target.key_object && std::ranges::count(editor.selection(), *target.key_object)) return AlignTo::first;
    const std::size_t artboards = editor.shown()->drawing.artboards.size();
    return target.artboard && *target.artboard < artboards ? AlignTo::artboard : AlignTo::each_other;
}

El gap_row(Editor& editor, LengthUnit unit) {
    const Tip tip{tr("Fixed gap"),
                  tr("Even gaps share the space between the outer objects. A fixed gap puts exactly this much between "
                     "each, starting from the first. Pro term: Distribute Spacing.")};
    El gaps = row().items(Center).gap(6).add(
        row()
            .id("distribute-gap-tip")
            .w(170)
            .shrink(0)
            .tooltip(tip)
            .add(Choices<bool>{
                .id = "distribute-gap",
                .choices = {{tr("Even gaps", "choice"), false}, {tr("Fixed gap", "choice"), true}},
                .value = editor.own<Gaps>().fixed.has_value(),
                .on_change = on(editor, set_fixed_gap),
                .name = tip.title}));
    if (editor.own<Gaps>().fixed)
        gaps.add(NumField{
            .id = "distribute-gap-value",
            .value = *editor.own<Gaps>().fixed / points_in(unit),
            .unit = sign(unit),
            .on_change = on(editor, set_gap),
            .tooltip = tip.title});
    return gaps;
}

}  // namespace

void set_align_to(Editor& editor, AlignTo to) {
    OpenDocument& document = *editor.document();
    AlignTarget& target = document.own<AlignTarget>() = {};
    if (to == AlignTo::first && !editor.selection().empty()) target.key_object = editor.selection().front();
    if (to == AlignTo::artboard) target.artboard = document.history.active_artboard;
    editor.notify();
}

void set_fixed_gap(Editor& editor, bool fixed) {
    if (!fixed)
        editor.own<Gaps>().fixed.reset();
    else if (!editor.own<Gaps>().fixed)
        editor.own<Gaps>().fixed = first_gap;
    editor.notify();
}

void set_gap(Editor& editor, double length) {
    editor.own<Gaps>().fixed = length * points_in(editor.units());
    editor.notify();
}

El align_section(Editor& editor, const Inspected& inspected) {
    const std::size_t count = inspected.selection.size();
    El section = col().pad({10, 16, 10, 16}).gap(8).border({.bottom = 1}, theme().border).add(buttons(align_commands));
    if (count < 3 && !inspected.advanced) return section;

    El gaps = row().items(Center).gap(8).add(buttons(gap_commands));
    if (inspected.advanced && count != 1)
        gaps.add(col().fill().add(DropDown<AlignTo>{
            .id = "align-to",
            .choices = {{tr("Each other"), AlignTo::each_other},
                        {tr("First", "object"), AlignTo::first},
                        {tr("Artboard"), AlignTo::artboard}},
            .value = align_to(editor),
            .on_change = on(editor, set_align_to),
            .tooltip = tr("Align to")}));
    section.add(gaps);
    if (inspected.advanced && count >= 3) section.add(buttons(edge_commands), gap_row(editor, inspected.unit));
    return section;
}
