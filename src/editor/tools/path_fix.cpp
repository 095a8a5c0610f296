// The tool that smooths, erases and joins stretches of paths.
#include "editor/tool.h"

extern const ToolKind path_fix_tool{
    .id = "path-fix",
    .command = "vector::ToolPathFix",
    .icon = "spline-pointer",
    .label = tr("Fix", "tool"),
    .name = tr("Fix paths"),
    .description = tr(
        "Smooth a bumpy stretch of a path, erase part of it, or join two open ends by dragging across them. Works on "
        "the selected paths, or on all when nothing is selected. Also called: Smooth, Path Eraser and Join tools."),
    .hint = tr("Drag along a path to smooth or erase that stretch, or from one open end to another to join them."),
};
