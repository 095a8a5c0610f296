#include "editor/new_object.h"

#include "document/commands/arrange.h"
#include "document/hits.h"
#include "document/paints.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "geometry/measured_path.h"
#include "raster/color_code.h"
#include "render/region.h"
#include "ui/colors.h"
#include "ui/toast.h"

Appearance new_object_look(const Editor& editor) {
    Appearance look;
    if (editor.fill) look = plain_fill(*editor.fill);
    if (editor.stroke) {
        Stroke stroke{.paint = Solid{*editor.stroke}};
        stroke.width = editor.stroke_width;
        look.items.push_back(std::move(stroke));
    }
    return look.items.empty() ? plain_stroke({0, 0, 0, 1}) : look;
}

// What shows there: of locked objects too, but not of words. None where nothing does.
static std::optional<Color> ground_at(const Editor& editor, Point place, double size) {
    const Rect around = grown({place.x, place.y, place.x, place.y}, size / 2);
    Document ground = editor.shown()->drawing;
    for (const Hit& hit : editor.objects().query_rect(around))
        if (std::holds_alternative<TextObject>(find_node(ground, hit.node)->node->kind))
            find_node_mut(ground, hit.node)->visible = false;
    const RenderOptions options{.artboards = true, .hide_templates = true};
    const auto pixel = render_region(ground, around, 1 / size, options);
    if (!pixel) return {};
    const std::vector<std::uint8_t> rgba = straight_rgba(*pixel).rgba;
    if (rgba[3] < 128) return {};
    return Color{rgba[0] / 255.f, rgba[1] / 255.f, rgba[2] / 255.f, 1};
}

static bool is_dark(const Color& ground) {
    return contrast_ratio(gui::black, gui::hsla(ground)) <= contrast_ratio(gui::white, gui::hsla(ground));
}

bool is_dark_at(const Editor& editor, Point place, double size) {
    const auto ground = ground_at(editor, place, size);
    return ground && is_dark(*ground);
}

Color ink_at(const Editor& editor, std::span<const Point> places, double size) {
    constexpr double least_contrast = 1.05;  // nearly the same tone may be meant
    const Color chosen = editor.fill.value_or(Color{0, 0, 0, 1});
    std::optional<Color> ground;
    for (const Point place : places) {
        ground = ground_at(editor, place, size);
        if (!ground || contrast_ratio(gui::hsla(chosen), gui::hsla(*ground)) >= least_contrast) return chosen;
    }
    if (!ground) return chosen;
    return is_dark(*ground) ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1};
}

// Other lines are no ground: people go on from them, or draw over them in their color.
static Color line_color(const Editor& editor, std::span<const PathElement> drawn) {
    if (editor.stroke) return *editor.stroke;
    std::vector<Point> places;
    const MeasuredPath line = measure_path_segments(drawn);
    for (const double part : {0.0, 0.5, 1.0}) {
        if (line.segments.empty()) break;
        const Point place = place_at(line, part * line.length).point;
        const auto hit = editor.objects().query_point(place, 0);
        const Appearance* look = hit ? appearance(*find_node(editor.shown()->drawing, hit->node)->node) : nullptr;
        if (!look || first_visible_fill(*look)) places.push_back(place);
    }
    return ink_at(editor, places, 1);
}

Appearance new_line_look(const Editor& editor, std::span<const PathElement> drawn) {
    Stroke stroke{.paint = Solid{line_color(editor, drawn)}};
    stroke.width = std::max(editor.stroke_width, 1.0);
    stroke.cap = StrokeCap::round;
    stroke.join = StrokeJoin::round;
    return {{std::move(stroke)}};
}

static Tr why_not_on(const Document& drawing, Id layer) {
    const auto place = find_layer(drawing, layer);
    if (place && is_template(*drawing.layers[*place]))
        return tr("This layer is a template. Make a new layer in Layers to draw on it.");
    return tr("The layer is locked or hidden. Unlock it in Layers to draw on it.");
}

bool has_editable_layer(const Editor& editor) {
    const OpenDocument* document = editor.document();
    if (document && editable_layer(document->history.state().drawing, document->history.active_layer)) return true;
    if (document)
        show_toast(
            {.message = why_not_on(document->history.state().drawing, document->history.active_layer), .sticky = true});
    return false;
}

Result<Id> add_object(Edit& e, Node object) {
    const std::optional<Id> added = add_to_editable_layer(e.drawing(), e.active_layer, std::move(object));
    if (!added) return fail(why_not_on(e.drawing(), e.active_layer));
    return *added;
}

void add_new_object(Editor& editor, const Text& step, Node object) {
    if (!editor.document() || !has_editable_layer(editor)) return;
    edit(editor, step, [&](Edit& e) {
        Document& drawing = e.drawing();
        if (Nodes* inside = children(object)) inside->edit_each([&](Node& child) { child.id = drawing.next_id++; });
        object.id = drawing.next_id++;
        e.selection = {*add_object(e, std::move(object))};
    });
}

void add_new_object(Editor& editor, const Text& step, NodeKind kind) {
    add_new_object(editor, step, Node{.kind = std::move(kind)});
}

namespace {
struct LentFill {
    std::uint32_t document = 0;
    std::optional<Color> color, before;
};
}  // namespace

void lend_fill(Editor& editor, const Color& color) {
    editor.own<LentFill>() = {editor.document()->number, color, editor.fill};
    editor.fill = color;
}

void take_back_fill(Editor& editor) {
    LentFill& lent = editor.own<LentFill>();
    if (!lent.color || lent.document == editor.document()->number) return;
    if (editor.fill == lent.color) editor.fill = lent.before;
    lent = {};
}
