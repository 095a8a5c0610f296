#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "editor/tools/shapes.h"

namespace {

struct ExactSize final : Sheet {
    ExactSize(ShapeKind kind, Point corner, const Editor& editor)
        : Sheet(tr("Exact size"), tr("Create")),
          kind(kind),
          corner(corner),
          options(tool_options(editor).shapes),
          unit(editor.units()) {}

    const ShapeKind kind;
    const Point corner;
    ShapeOptions options;
    const LengthUnit unit;
    double width = 100, height = 100;

    // A length below zero counts from the other side, which is the same.
    gui::NumField side(const char* id, Text label, double& length) {
        gui::NumField field = length_field(*this, id, length, {0.01, 1e9}, unit);
        field.label = std::move(label);
        field.on_change = [change = field.on_change](double typed, gui::Window& window) {
            change(std::abs(typed), window);
        };
        return field;
    }

    gui::El body(gui::Window&) override {
        gui::El rows = gui::col().gap(8).add(gui::row().gap(8).add(
            side("shape-w", tr("W", "width"), width), side("shape-h", tr("H", "height"), height)));
        if (kind == ShapeKind::polygon)
            rows.add(labelled_row(tr("Sides"), count_field(*this, "shape-count", options.polygon_sides, {3, 100})));
        if (kind == ShapeKind::star)
            rows.add(labelled_row(tr("Points"), count_field(*this, "shape-count", options.star_points, {3, 100})));
        return rows;
    }

    bool apply(Editor& editor) override {
        draw_shape(editor, kind, {corner, corner + Point{width, height}}, options);
        return true;
    }
};

}  // namespace

void open_exact_size(Editor& editor, ShapeKind kind, Point corner) {
    open_sheet(editor, gui::make<ExactSize>(kind, corner, editor), 400);
}
