// The tool that takes over colors and strokes.
#include "editor/tool.h"

extern const ToolKind eyedropper_tool{
    .id = "picker",
    .command = "vector::ToolEyedropper",
    .keys = canvas("i"),
    .find = {125, "Eyedropper Tool"},
    .icon = "pipette",
    .label = tr("Picker", "tool"),
    .name = tr("Colour picker"),
    .description = tr("Click a shape to copy its colours and stroke to the selection. Also called: Eyedropper."),
    .hint = tr("Click a shape to copy its look to the selection."),
    .simple = true,
    .marks_objects = true,
};
