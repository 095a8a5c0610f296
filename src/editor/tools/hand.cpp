// The tool that moves the view.
#include "editor/tool.h"

namespace {

// Space does the same with any tool, so the canvas itself moves the view.
struct Hand final : CanvasTool {};

}  // namespace

extern const ToolKind hand_tool{
    .id = "hand",
    .command = "vector::ToolHand",
    .keys = canvas("h"),
    .find = {"Hand Tool"},
    .icon = "hand",
    .label = tr("Hand", "tool"),
    .name = tr("Hand"),
    .description = tr("Drag to move around. Hold Space for the same with any tool."),
    .hint = tr("Drag to move around the drawing."),
    .make = new_tool<Hand>,
};
