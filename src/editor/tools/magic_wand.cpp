// The tool that selects what has the same color.
#include "editor/tool.h"

extern const ToolKind magic_wand_tool{
    .id = "wand",
    .command = "vector::ToolMagicWand",
    .keys = canvas("y"),
    .find = {126, "Magic Wand Tool"},
    .icon = "wand",
    .label = tr("Same", "tool"),
    .name = tr("Same colour select"),
    .description = tr("Click a shape to select every shape filled with a colour close to it. Shift adds to the "
                      "selection. Also called: Magic Wand."),
    .hint = tr("Click a shape to select all shapes of a similar colour."),
    .marks_objects = true,
};
