#include "editor/tools/tool.h"

#include <algorithm>

#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/tools/curvature.h"
#include "editor/tools/direct.h"
#include "editor/tools/hand.h"
#include "editor/tools/lasso.h"
#include "editor/tools/measure.h"
#include "editor/tools/memory.h"
#include "editor/tools/pen.h"
#include "editor/tools/points.h"
#include "editor/tools/select.h"
#include "editor/tools/shapes.h"
#include "editor/tools/text.h"
#include "editor/tools/transform.h"
#include "editor/tools/zoom.h"

namespace {

// In the order of the rail.
constexpr ToolRow rows[] = {
    {Tool::select, "select", tr("Select", "tool"), tr("Select"), "mouse-pointer-2", true,
     tr("Click to select a shape or group. Drag to move, drag a corner to resize. Also called: Selection "
        "Tool."),
     "vector::ToolSelect"},
    {Tool::direct, "direct", tr("Points", "tool"), tr("Edit points"), "spline-pointer", true,
     tr("Select single points and curve handles to reshape a line. Also called: Direct Selection."),
     "vector::ToolDirect"},
    {Tool::pen, "pen", tr("Pen", "tool"), tr("Pen"), "pen-tool", true,
     tr("Click for a corner, drag for a curve. Click the first point to close the shape."), "vector::ToolPen"},
    {Tool::curvature, "curvature", tr("Curve", "tool"), tr("Curve pen"), "spline", false,
     tr("Click points and the curve flows through them smoothly. Also called: Curvature Tool."),
     "vector::ToolCurvature"},
    {Tool::pencil, "pencil", tr("Pencil", "tool"), tr("Pencil"), "pencil", true,
     tr("Draw freely. The line is smoothed into a clean path."), "vector::ToolPencil"},
    {Tool::brush, "brush", tr("Brush", "tool"), tr("Brush"), "paintbrush", false,
     tr("Paint strokes that follow your pen pressure. Also called: Paintbrush."), "vector::ToolBrush"},
    {Tool::rect, "shapes", tr("Shapes", "tool"), tr("Shapes"), "shapes", true,
     tr("Rectangle, ellipse, polygon, star, line. Drag to draw, click for an exact size."), "vector::ToolRect"},
    {Tool::text, "text", tr("Text", "tool"), tr("Text"), "type", true,
     tr("Click for a line of text, drag for a text box, click a path to write along it."), "vector::ToolText"},
    {Tool::shape_builder, "builder", tr("Combine", "tool"), tr("Combine shapes"), "combine", true,
     tr("Drag across overlapping shapes to join them. Hold Alt to cut parts away. Also called: Shape "
        "Builder."),
     "vector::ToolShapeBuilder"},
    {Tool::scissors, "scissors", tr("Cut", "tool"), tr("Scissors"), "scissors", false,
     tr("Click a line to cut it at that point."), "vector::ToolScissors"},
    {Tool::eraser, "eraser", tr("Erase", "tool"), tr("Eraser"), "eraser", false,
     tr("Drag over filled shapes to rub parts away."), "vector::ToolEraser"},
    {Tool::rotate, "rotate", tr("Rotate", "tool"), tr("Rotate"), "rotate-cw", false,
     tr("Drag to turn the selection around its middle. Shift keeps to 15° steps."), "vector::ToolRotate"},
    {Tool::scale, "scale", tr("Scale", "tool"), tr("Scale"), "scaling", false,
     tr("Drag to make the selection bigger or smaller. Shift keeps proportions."), "vector::ToolScale"},
    {Tool::gradient, "gradient", tr("Fade", "tool"), tr("Gradient"), "blend", false,
     tr("Drag across a shape to set the direction and length of its colour fade."), "vector::ToolGradient"},
    {Tool::eyedropper, "picker", tr("Picker", "tool"), tr("Colour picker"), "pipette", true,
     tr("Click a shape to copy its colours and stroke to the selection. Also called: Eyedropper."),
     "vector::ToolEyedropper"},
    {Tool::magic_wand, "wand", tr("Same", "tool"), tr("Same colour select"), "wand", false,
     tr("Click a shape to select every shape filled with a colour close to it. Shift adds to the "
        "selection. Also called: Magic Wand."),
     "vector::ToolMagicWand"},
    {Tool::path_fix, "path-fix", tr("Fix", "tool"), tr("Fix paths"), "spline-pointer", false,
     tr("Smooth a bumpy stretch of a path, erase part of it, or join two open ends by dragging across "
        "them. Works on the selected paths, or on all when nothing is selected. Also called: Smooth, Path "
        "Eraser and Join tools."),
     "vector::ToolPathFix"},
    {Tool::bucket, "bucket", tr("Bucket", "tool"), tr("Paint bucket"), "paint-bucket", false,
     tr("Click an area of a shape split into paint regions to fill it with the fill colour. Pro term: "
        "Live Paint Bucket."),
     "vector::ToolBucket"},
    {Tool::blob_brush, "blob", tr("Blob", "tool"), tr("Blob brush"), "paintbrush-vertical", false,
     tr("Paints filled shapes in the fill colour; strokes that touch shapes of the same colour on the "
        "layer melt into them. Pro term: blob brush."),
     "vector::ToolBlobBrush"},
    {Tool::distort, "distort", tr("Distort", "tool"), tr("Distort tool"), "vector-square", false,
     tr("Drag a corner of the selection to pull it out of shape; hold Shift to tilt it in perspective. "
        "Pro terms: free distort, perspective distort."),
     "vector::ToolDistort"},
    {Tool::width, "width", tr("Thickness", "tool"), tr("Line thickness tool"), "unfold-vertical", false,
     tr("Press on a line and drag away from it to make it thicker there, or towards it to make it "
        "thinner. Pro term: width tool."),
     "vector::ToolWidth"},
    {Tool::reshape, "reshape", tr("Reshape", "tool"), tr("Reshape brush"), "line-squiggle", false,
     tr("Push, twirl, pinch or bloat the paths under the brush, or give them scallops, spikes or "
        "wrinkles. Works on the selection, or on everything when nothing is selected. Also called: Warp, "
        "Twirl, Pucker, Bloat, Scallop, Crystallize, Wrinkle tools."),
     "vector::ToolReshape"},
    {Tool::blend, "blend", tr("Blend", "tool"), tr("Blend"), "route", false,
     tr("Click one object, then another: the steps between them morph shape and colour. Set the number of "
        "steps in the Design panel."),
     "vector::ToolBlend"},
    {Tool::group_select, "group-select", tr("Inside", "tool"), tr("Select inside groups"), "group", false,
     tr("Click picks one object inside a group; each further click adds the next group level around it. "
        "Drag to move what is picked. Also called: Group Selection."),
     "vector::ToolGroupSelect"},
    {Tool::lasso, "lasso", tr("Loop", "tool"), tr("Loop select"), "lasso", false,
     tr("Draw a loop to select the objects it reaches and their points inside it, ready for the Points "
        "tool. Shift adds. Also called: Lasso."),
     "vector::ToolLasso"},
    {Tool::measure, "measure", tr("Measure", "tool"), tr("Measure"), "ruler", false,
     tr("Drag to see the distance and angle between two points. The numbers stay in Info in the Design "
        "tab. Also called: Measure Tool."),
     "vector::ToolMeasure"},
    {Tool::artboard, "artboards", tr("Boards", "tool"), tr("Artboards"), "frame", false,
     tr("Add, move and resize artboards. Each one exports as its own file."), "vector::ToolArtboard"},
    {Tool::hand, "hand", tr("Hand", "tool"), tr("Hand"), "hand", false,
     tr("Drag to move around. Hold Space for the same with any tool."), "vector::ToolHand"},
    {Tool::zoom, "zoom", tr("Zoom", "tool"), tr("Zoom"), "zoom-in", false,
     tr("Click to zoom in, Alt-click to zoom out, drag around an area to fill the window with it."),
     "vector::ToolZoom"},
};

}  // namespace

std::span<const ToolRow> tool_rows() { return rows; }

Tool rail_tool(Tool tool) {
    if (is_shape(tool)) return Tool::rect;
    switch (tool) {
        case Tool::add_point:
        case Tool::delete_point:
        case Tool::convert_point: return Tool::pen;
        case Tool::reflect:
        case Tool::shear: return Tool::rotate;
        case Tool::knife: return Tool::scissors;
        default: return tool;
    }
}

const ToolRow& row_of(Tool tool) { return *std::ranges::find(rows, rail_tool(tool), &ToolRow::tool); }

std::unique_ptr<CanvasTool> make_tool(Tool tool) {
    if (is_shape(tool)) return make_shape_tool(static_cast<ShapeKind>(tool));
    switch (tool) {
        case Tool::select: return make_select();
        case Tool::group_select: return make_group_select();
        case Tool::lasso: return make_lasso();
        case Tool::rotate:
        case Tool::reflect:
        case Tool::scale:
        case Tool::shear: return make_transform_tool(tool);
        case Tool::hand: return make_hand();
        case Tool::zoom: return make_zoom();
        case Tool::measure: return make_measure();
        case Tool::direct: return make_direct();
        case Tool::add_point:
        case Tool::delete_point:
        case Tool::convert_point: return make_point_tool(tool);
        case Tool::pen: return make_pen();
        case Tool::curvature: return make_curve_pen();
        case Tool::text: return make_text_tool();
        default: return {};
    }
}

void set_tool(Editor& editor, Tool tool) {
    if (!editor.canvas_tool(tool)) return;  // a canvas that answers to nothing would look broken
    if (CanvasTool* former = editor.canvas_tool()) {
        former->finish(editor);
        if (tool != editor.tool) former->leave(editor);
    }
    editor.drag.reset();
    end_preview(editor);
    if (is_shape(tool)) {
        editor.shape_kind = static_cast<ShapeKind>(tool);
        remember_tools(editor);
    }
    editor.tool = tool;
    if (tool != Tool::direct) editor.selected_points.clear();
    if (tool == Tool::artboard) editor.side_tab = 2;  // lists the artboards

    const Tool button = rail_tool(tool);
    if (std::ranges::find(editor.used_tools, button) == editor.used_tools.end()) {
        editor.used_tools.push_back(button);
        const int before = editor.tool_hint ? editor.tool_hint->count : 0;
        editor.tool_hint = ToolHint{gui::now() + 4000, tool, before + 1};
    }
    editor.focus_canvas = true;
    editor.notify();
}
