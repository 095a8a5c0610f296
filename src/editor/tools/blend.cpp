// The tool that makes steps between two objects.
#include "editor/tool.h"

extern const ToolKind blend_tool{
    .id = "blend",
    .command = "vector::ToolBlend",
    .keys = canvas("w"),
    .icon = "route",
    .label = tr("Blend", "tool"),
    .name = tr("Blend"),
    .description = tr("Click one object, then another: the steps between them morph shape and colour. Set the number "
                      "of steps in the Design panel."),
    .hint = tr("Click the first object."),
};
