#include "editor/inspector/lines_and_points.h"

#include "editor/actions.h"
#include "editor/controls/rows.h"
#include "gui/kit/controls.h"

namespace {

struct Command {
    const char *id, *action;
    Tr help;
};
constexpr Command commands[] = {
    {"path-offset", "vector::OffsetPath",
     tr("A copy of the shape that is bigger or smaller all round. Also called: Offset Path.")},
    {"path-simplify", "vector::Simplify",
     tr("Fewer points, same shape: tidies up a pencil drawing. Also called: Simplify.")},
    {"path-join", "vector::Join", tr("Connect the nearest open ends of two lines into one. Also called: Join.")},
    {"path-close", "vector::ClosePath", tr("Join the end of an open line back to its start.")},
    {"path-reverse", "vector::ReversePath", tr("Flip which end a line starts at, for text on a path and arrowheads.")},
    {"path-anchors", "vector::AddAnchors", tr("Puts a new point between every two points of the line.")},
    {"path-compound", "vector::MakeCompound",
     tr("The shapes become one, and where they overlap a hole appears. Also called: Compound Path.")},
    {"path-release-compound", "vector::ReleaseCompound", tr("Each part becomes its own shape again.")},
    {"path-clip", "vector::MakeClip",
     tr("The top shape works like a window: only what is inside it shows. Also called: Clipping Mask.")},
    {"path-release-clip", "vector::ReleaseClip",
     tr("Everything shows again; the window shape stays as a normal shape.")},
};

}  // namespace

gui::El lines_and_points_section(Editor&, const Inspected&) {
    const auto button = [](const Command& command) {
        const Text label = action_named(command.action).label;
        return gui::Button{
            .id = command.id,
            .label = label,
            .action = action(command.action),
            .tooltip = label,
            .tooltip_detail = command.help};
    };
    return panel_section(tr("Lines and points")).add(gui::row().wrap().gap(4).each(commands, button));
}
