// The brush that pushes, twirls and bloats paths.
#include "editor/tool.h"

extern const ToolKind reshape_tool{
    .id = "reshape",
    .command = "vector::ToolReshape",
    .keys = canvas("shift-r"),
    .icon = "line-squiggle",
    .label = tr("Reshape", "tool"),
    .name = tr("Reshape brush"),
    .description = tr("Push, twirl, pinch or bloat the paths under the brush, or give them scallops, spikes or "
                      "wrinkles. Works on the selection, or on everything when nothing is selected. Also called: Warp, "
                      "Twirl, Pucker, Bloat, Scallop, Crystallize, Wrinkle tools."),
    .hint = tr("Drag over paths to reshape them like clay. Pick the kind and the brush size above."),
};
