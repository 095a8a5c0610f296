// The brush: strokes that follow the pressure of a pen.
#include "editor/tool.h"

extern const ToolKind brush_tool{
    .id = "brush",
    .command = "vector::ToolBrush",
    .keys = canvas("b"),
    .find = {117, "Paintbrush Tool"},
    .icon = "paintbrush",
    .label = tr("Brush", "tool"),
    .name = tr("Brush"),
    .description = tr("Paint strokes that follow your pen pressure. Also called: Paintbrush."),
    .hint = tr("Drag to paint. With a pen, press harder for a thicker stroke."),
};
