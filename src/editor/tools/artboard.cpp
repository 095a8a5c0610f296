// The tool that adds, moves and resizes artboards.
#include "editor/tool.h"

extern const ToolKind artboard_tool{
    .id = "artboards",
    .command = "vector::ToolArtboard",
    .keys = canvas("shift-o"),
    .find = {129, "Artboard Tool"},
    .icon = "frame",
    .label = tr("Boards", "tool"),
    .name = tr("Artboards"),
    .description = tr("Add, move and resize artboards. Each one exports as its own file."),
    .hint = tr("Drag on empty space for a new artboard. Drag an artboard or its corners to change it."),
};
