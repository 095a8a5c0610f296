// The sheets that turn objects into others in their places: into live shapes, and into pictures.
#include "editor/commands/convert.h"

#include "document/bounds.h"
#include "editor/actions.h"
#include "editor/commands/needs.h"
#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "gui/kit/controls.h"

namespace {

enum class Outline : std::uint8_t { rectangle, rounded, ellipse };

// The radius is 0.15 of the shorter side, the same at each corner: a box of 100 by 40 gets 6. That
// is well below half a side, so neighbouring corners never meet.
LiveShape shape_in(const Rect& box, Outline outline) {
    if (outline == Outline::ellipse) return EllipseShape{box, {}};
    RectShape shape{box, {}};
    if (outline == Outline::rounded) shape.corners.fill({0.15 * std::min(box.width(), box.height())});
    return shape;
}

// The controls only set these members; apply then hands turn_into_shape a function that works out
// the shape for a box and its transform. Width and height mean extra or whole size depending on
// exact, and switching it leaves the typed numbers as they are.
struct ConvertSheet final : Sheet {
    Outline outline = Outline::rectangle;
    bool exact = false;            // else the size is added to that of each object
    double width = 0, height = 0;  // points
    const LengthUnit unit;

    explicit ConvertSheet(const Editor& editor) : Sheet(tr("Convert to shape"), tr("Apply")), unit(editor.units()) {}

    gui::El body(gui::Window&) override {
        return gui::col().gap(8).add(
            Choices<Outline>{
                .id = "convert-kind",
                .choices = {{tr("Rectangle"), Outline::rectangle},
                            {tr("Rounded"), Outline::rounded},
                            {tr("Ellipse"), Outline::ellipse}},
                .value = outline,
                .on_change = sets(outline)},
            Choices<bool>{.id = "convert-size",
                          .choices = {{tr("Add to its size"), false}, {tr("Exact size"), true}},
                          .value = exact,
                          .on_change = sets(exact)},
            labelled_row(exact ? tr("Width") : tr("Extra width"), length("convert-w", width), wide_label),
            labelled_row(exact ? tr("Height") : tr("Extra height"), length("convert-h", height), wide_label));
    }
    bool apply(Editor& editor) override {
        edit(editor, title, [this](Edit& e) {
            return turn_into_shape(
                e, [this](const Rect& box, const Transform& world) { return shape_in(resized(box, world), outline); });
        });
        return true;
    }

private:
    // Both meanings share one range. Negative numbers are needed to make objects smaller, and
    // resized catches those that would leave nothing.
    gui::NumField length(const char* id, double& points) {
        gui::NumField field = length_field(*this, id, points, {-100'000, 100'000}, unit);
        field.decimals = 1;
        return field;
    }
    // Sizes are typed as they measure on the page, while the box is in the object's own
    // coordinates, so each is divided by the transform's stretch along that axis. For an object
    // scaled by 2, an extra width of 20 becomes 10 in the box, 5 on each side.
    Rect resized(const Rect& box, const Transform& world) const {
        constexpr double least = 0.1;
        const double across = width / std::hypot(world.a, world.b), down = height / std::hypot(world.c, world.d);
        // x and y are what each side moves outwards, negative when the box shrinks, so the middle
        // stays. Exactly 10 for a width of 100 gives -45, and 0 to 100 becomes 45 to 55. The lower
        // limit of 0.1 keeps the box from vanishing or turning inside out: 40 less 1000 ends as
        // 0.1.
        const double x = (std::max(least, across + (exact ? 0 : box.width())) - box.width()) / 2;
        const double y = (std::max(least, down + (exact ? 0 : box.height())) - box.height()) / 2;
        return {box.x0 - x, box.y0 - y, box.x1 + x, box.y1 + y};
    }
};

struct PictureSheet final : Sheet {
    std::uint32_t resolution = 150;
    bool white = false;

    explicit PictureSheet(const Editor&) : Sheet(tr("Turn into picture"), tr("Apply")) {}

    gui::El body(gui::Window&) override {
        gui::NumField ppi = count_field(*this, "picture-ppi", resolution, {10, 1200});
        ppi.unit = "ppi";
        return gui::col().gap(8).add(
            labelled_row(tr("Resolution"), std::move(ppi), wide_label),
            gui::CheckBox{
                .id = "picture-white", .label = tr("White background"), .checked = white, .on_change = sets(white)});
    }
    bool apply(Editor& editor) override {
        turn_into_picture(editor, resolution, white ? Backdrop::white : Backdrop::clear);
        return true;
    }
};

// Sheet and width are template arguments because runs takes a finished function as its own
// argument, with no place to pass further values. The sheet's constructor has to accept the
// editor.
template <class S, int width>
void open(Editor& editor) {
    open_sheet(editor, gui::make<S>(editor), width);
}

}  // namespace

std::span<const Action> convert_sheet_actions() {
    static constexpr Action rows[] = {
        {"vector::ConvertToShape",
         tr("Convert to Shape…"),
         {},
         {"Convert to Shape"},
         runs<open<ConvertSheet, 420>>,
         selects<has_points>},
        {"vector::RasterizeOptions",
         tr("Turn into Picture…"),
         {},
         {"Rasterize"},
         runs<open<PictureSheet, 400>>,
         has_selection},
    };
    return rows;
}
