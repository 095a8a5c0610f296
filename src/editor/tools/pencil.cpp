// The pencil: freehand lines become clean paths.
#include "editor/tool.h"

extern const ToolKind pencil_tool{
    .id = "pencil",
    .command = "vector::ToolPencil",
    .keys = canvas("n"),
    .find = {116, "Pencil Tool"},
    .icon = "pencil",
    .label = tr("Pencil", "tool"),
    .name = tr("Pencil"),
    .description = tr("Draw freely. The line is smoothed into a clean path."),
    .hint = tr("Drag to draw. End near the start to close the shape."),
    .simple = true,
};
