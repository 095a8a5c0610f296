// The tool that joins and removes parts of overlapping shapes.
#include "editor/tool.h"

extern const ToolKind shape_builder_tool{
    .id = "builder",
    .command = "vector::ToolShapeBuilder",
    .keys = canvas("shift-m"),
    .find = {131, "Shape Builder Tool"},
    .icon = "combine",
    .label = tr("Combine", "tool"),
    .name = tr("Combine shapes"),
    .description =
        tr("Drag across overlapping shapes to join them. Hold Alt to cut parts away. Also called: Shape Builder."),
    .hint = tr("Drag across the parts to join. Hold Alt to remove parts."),
    .simple = true,
};
