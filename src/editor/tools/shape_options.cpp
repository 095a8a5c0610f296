#include "editor/controls/context_bar.h"
#include "editor/editor.h"
#include "editor/tools/shapes.h"
#include "gui/kit/controls.h"
#include "gui/kit/menu.h"

namespace {

constexpr std::pair<Tr, ShapeKind> usual_kinds[] = {
    {tr("Rectangle"), ShapeKind::rect},  {tr("Rounded"), ShapeKind::round_rect}, {tr("Ellipse"), ShapeKind::ellipse},
    {tr("Polygon"), ShapeKind::polygon}, {tr("Star"), ShapeKind::star},          {tr("Line"), ShapeKind::line},
};
constexpr std::pair<Tr, ShapeKind> more_kinds[] = {
    {tr("Arc"), ShapeKind::arc},
    {tr("Spiral"), ShapeKind::spiral},
    {tr("Grid"), ShapeKind::grid},
    {tr("Round grid"), ShapeKind::polar_grid},
};

void choose_kind(Editor& editor, ShapeKind kind) { set_tool(editor, tool_of(kind)); }

void fill_more_kinds(Editor& editor, gui::Menu& menu) {
    for (const auto& [label, kind] : more_kinds)
        menu.item(label, on(editor, choose_kind, kind)).checked(kind == tool_options(editor).shape);
}

gui::NumField labelled(gui::NumField field, Text label) {
    field.label = std::move(label);
    return field;
}

// One of two, as a switch between words.
Choices<bool> either(Editor& editor, const char* id, Text no, Text yes, bool ShapeOptions::*option) {
    const auto choose = [option](Editor& editor, bool value) {
        tool_options(editor).shapes.*option = value;
        editor.notify();
    };
    return {.id = id,
            .choices = {{std::move(no), false}, {std::move(yes), true}},
            .value = tool_options(editor).shapes.*option,
            .on_change = on(editor, choose)};
}

void add_kind_options(Editor& editor, ShapeKind kind, ContextBar& bar) {
    ShapeOptions& options = tool_options(editor).shapes;
    const auto count = [&](const char* id, Text label, std::uint32_t& value, double most) {
        bar.add(labelled(count_field(editor, id, value, {1, most}), std::move(label)), 132);
    };
    switch (kind) {
        case ShapeKind::arc:
            bar.add(either(editor, "arc-bend", tr("Bulges out"), tr("Bends in"), &ShapeOptions::arc_concave), 200);
            bar.add(gui::CheckBox{
                .id = "arc-closed",
                .label = tr("Closed"),
                .checked = options.arc_closed,
                .on_change = on(editor, [](Editor& editor, bool closed) {
                    tool_options(editor).shapes.arc_closed = closed;
                    editor.notify();
                })});
            break;
        case ShapeKind::spiral:
            count("spiral-turns", tr("Turns"), options.spiral_turns, 25);
            bar.add(labelled(percent_field(editor, "spiral-decay", options.spiral_decay, {0.05, 0.99}), tr("Spacing")),
                    150);
            bar.add(either(editor, "spiral-turn", tr("Turns left"), tr("Turns right"), &ShapeOptions::spiral_clockwise),
                    200);
            break;
        case ShapeKind::grid:
            count("grid-rows", tr("Rows"), options.grid_rows, 200);
            count("grid-columns", tr("Columns"), options.grid_columns, 200);
            break;
        case ShapeKind::polar_grid:
            count("grid-rings", tr("Rings"), options.polar_rings, 100);
            count("grid-spokes", tr("Spokes"), options.polar_spokes, 360);
            break;
        default: break;
    }
}

}  // namespace

void add_shape_options(Editor& editor, ContextBar& bar) {
    const ShapeKind kind = tool_options(editor).shape;
    add_kind_options(editor, kind, bar);

    Choices<ShapeKind> usual{
        .id = "shape-kind", .value = kind, .on_change = on(editor, choose_kind), .full_width = false};
    for (const auto& [label, choice] : usual_kinds) usual.choices.push_back({label, choice});
    bar.add(usual);

    const auto more = std::ranges::find(more_kinds, kind, [](const auto& entry) { return entry.second; });
    const bool is_more = more != std::end(more_kinds);
    bar.add(gui::MenuButton{
        .id = "shape-more",
        .label = is_more ? more->first : tr("More shapes"),
        .kind = is_more ? gui::ButtonKind::normal : gui::ButtonKind::quiet,
        .menu = on(editor, fill_more_kinds),
        .selected = is_more});

    ShapeOptions& options = tool_options(editor).shapes;
    if (kind == ShapeKind::round_rect)
        bar.add_setting(
            labelled(
                length_field(editor, "ctx-radius", options.corner_radius, {0, 100'000}, editor.units()), tr("Corner")),
            150);
    if (kind == ShapeKind::polygon)
        bar.add_setting(labelled(count_field(editor, "ctx-sides", options.polygon_sides, {3, 100}), tr("Sides")), 132);
    if (kind == ShapeKind::star)
        bar.add_setting(labelled(count_field(editor, "ctx-points", options.star_points, {3, 100}), tr("Points")), 132);
}
