// The tool that makes lines thicker and thinner in places.
#include "editor/tool.h"

extern const ToolKind width_tool{
    .id = "width",
    .command = "vector::ToolWidth",
    .keys = canvas("shift-w"),
    .find = {2, "Width Tool, Variable Width"},
    .icon = "unfold-vertical",
    .label = tr("Thickness", "tool"),
    .name = tr("Line thickness tool"),
    .description = tr("Press on a line and drag away from it to make it thicker there, or towards it to make it "
                      "thinner. Pro term: width tool."),
    .hint = tr("Drag from a line: away makes it thicker there, towards makes it thinner."),
};
