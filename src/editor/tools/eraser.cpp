// The eraser for parts of filled shapes.
#include "editor/tool.h"

extern const ToolKind eraser_tool{
    .id = "eraser",
    .command = "vector::ToolEraser",
    .keys = canvas("shift-e"),
    .find = {132, "Eraser Tool"},
    .icon = "eraser",
    .label = tr("Erase", "tool"),
    .name = tr("Eraser"),
    .description = tr("Drag over filled shapes to rub parts away."),
    .hint = tr("Drag over filled shapes to rub parts away."),
};
