// Scissors and knife.
#include "editor/tool.h"

extern const ToolKind scissors_tool{
    .id = "scissors",
    .command = "vector::ToolScissors",
    .keys = canvas("c"),
    .find = {130, "Scissors Tool"},
    .icon = "scissors",
    .label = tr("Cut", "tool"),
    .name = tr("Scissors"),
    .description = tr("Click a line to cut it at that point."),
    .hint = tr("Click on a line to cut it there."),
};
extern const ToolKind knife_tool{
    .id = "knife",
    .command = "vector::ToolKnife",
    .hint = tr("Drag across shapes to cut them."),
    .button = &scissors_tool,
};
