// The tool that pulls the corners of the selection.
#include "editor/tool.h"

extern const ToolKind distort_tool{
    .id = "distort",
    .command = "vector::ToolDistort",
    .keys = canvas("e"),
    .find = {8, "Free Transform, Free Distort, Perspective Distort"},
    .icon = "vector-square",
    .label = tr("Distort", "tool"),
    .name = tr("Distort tool"),
    .description = tr("Drag a corner of the selection to pull it out of shape; hold Shift to tilt it in perspective. "
                      "Pro terms: free distort, perspective distort."),
    .hint = tr("Drag a corner of the selection's box. Shift tilts it in perspective."),
};
