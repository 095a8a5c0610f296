// The tool that sets where a color fade begins and ends.
#include "editor/tool.h"

extern const ToolKind gradient_tool{
    .id = "gradient",
    .command = "vector::ToolGradient",
    .keys = canvas("g"),
    .find = {135, "Gradient Tool"},
    .icon = "blend",
    .label = tr("Fade", "tool"),
    .name = tr("Gradient"),
    .description = tr("Drag across a shape to set the direction and length of its colour fade."),
    .hint = tr("Drag across a selected shape to set its colour fade."),
};
