#include "editor/window/hints.h"

#include "editor/canvas/text_edit.h"
#include "editor/editor.h"

Tr hint(Editor& editor) {
    if (editor.text_edit) return tr("Type your text. Press Esc when you are done.");
    if (const CanvasTool* tool = editor.canvas_tool())
        if (const Tr next = tool->next_step(); *next.english) return next;
    constexpr Tr shape = tr("Shift-drag keeps proportions. Alt-drag draws from the middle. Click for an exact size.");
    switch (editor.tool) {
        case Tool::select:
            return editor.selection().empty()
                       ? tr("Click a shape to select it. Drag across empty space to select several.")
                       : tr("Shift-drag keeps proportions. Alt-drag makes a copy.");
        case Tool::direct:
            return tr("Drag points or handles to reshape. Alt-click a point to make it smooth or a corner.");
        case Tool::pen: return tr("Click for a corner, drag for a curve.");
        case Tool::curvature: return tr("Click points; the curve flows through them.");
        case Tool::pencil: return tr("Drag to draw. End near the start to close the shape.");
        case Tool::brush: return tr("Drag to paint. With a pen, press harder for a thicker stroke.");
        case Tool::line: return tr("Drag to draw a line. Shift keeps it straight or at 45°.");
        case Tool::rect:
        case Tool::round_rect:
        case Tool::ellipse:
        case Tool::polygon:
        case Tool::star:
        case Tool::arc:
        case Tool::spiral:
        case Tool::grid:
        case Tool::polar_grid: return shape;
        case Tool::text: return tr("Click to type, drag for a box, or click a shape to write in or along it.");
        case Tool::eyedropper: return tr("Click a shape to copy its look to the selection.");
        case Tool::hand: return tr("Drag to move around the drawing.");
        case Tool::zoom: return tr("Click to zoom in. Alt-click zooms out.");
        case Tool::artboard:
            return tr("Drag on empty space for a new artboard. Drag an artboard or its corners to change it.");
        case Tool::scissors: return tr("Click on a line to cut it there.");
        case Tool::shape_builder: return tr("Drag across the parts to join. Hold Alt to remove parts.");
        case Tool::eraser: return tr("Drag over filled shapes to rub parts away.");
        case Tool::rotate: return tr("Drag to turn the selection. Shift keeps 15° steps.");
        case Tool::scale: return tr("Drag to resize. Shift keeps proportions, Alt scales from the middle.");
        case Tool::gradient: return tr("Drag across a selected shape to set its colour fade.");
        case Tool::add_point: return tr("Click a line to add a point.");
        case Tool::delete_point: return tr("Click a point to remove it.");
        case Tool::convert_point: return tr("Click: corner. Drag: curve handles. Click a handle: remove it.");
        case Tool::reflect:
            return tr("Click to set the middle. Drag to mirror. Shift keeps 45° steps. Alt-click to type an angle.");
        case Tool::shear:
            return tr(
                "Click to set the middle. Drag across to slant sideways, up or down to slant upright edges. Shift "
                "keeps 15° steps. Alt-click to type an angle.");
        case Tool::blend: return tr("Click the first object.");
        case Tool::knife: return tr("Drag across shapes to cut them.");
        case Tool::magic_wand: return tr("Click a shape to select all shapes of a similar colour.");
        case Tool::measure:
            return tr("Drag between two points to measure the distance and angle. Shift keeps to 45° steps.");
        case Tool::lasso: return tr("Draw a loop around objects or points to select them. Shift adds.");
        case Tool::group_select:
            return tr("Click to select one object inside a group. Click again to take in the group around it.");
        case Tool::reshape:
            return tr("Drag over paths to reshape them like clay. Pick the kind and the brush size above.");
        case Tool::path_fix:
            return tr(
                "Drag along a path to smooth or erase that stretch, or from one open end to another to join "
                "them.");
        case Tool::width: return tr("Drag from a line: away makes it thicker there, towards makes it thinner.");
        case Tool::distort: return tr("Drag a corner of the selection's box. Shift tilts it in perspective.");
        case Tool::blob_brush: return tr("Paint filled shapes; touching shapes of the same colour melt together.");
        case Tool::bucket: return tr("Click an area of paint regions to fill it with the fill colour.");
    }
    return {};
}
