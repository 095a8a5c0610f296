// The brush that paints filled shapes.
#include "editor/tool.h"

extern const ToolKind blob_brush_tool{
    .id = "blob",
    .command = "vector::ToolBlobBrush",
    .keys = canvas("shift-b"),
    .find = {7, "Blob Brush"},
    .icon = "paintbrush-vertical",
    .label = tr("Blob", "tool"),
    .name = tr("Blob brush"),
    .description = tr("Paints filled shapes in the fill colour; strokes that touch shapes of the same colour on the "
                      "layer melt into them. Pro term: blob brush."),
    .hint = tr("Paint filled shapes; touching shapes of the same colour melt together."),
};
