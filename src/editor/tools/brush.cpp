// The brush: strokes that follow the pressure of a pen.
#include <algorithm>

#include "document/tree.h"
#include "editor/canvas/overlay.h"
#include "editor/controls/context_bar.h"
#include "editor/editor.h"
#include "editor/new_object.h"
#include "editor/thumbnail.h"
#include "editor/tool_options.h"
#include "editor/tools/freehand.h"
#include "gui/kit/lazy_pictures.h"
#include "gui/kit/menu.h"
#include "gui/kit/theme.h"

namespace {

struct Brush {
    Tr name;
    std::optional<BrushEffect> effect;  // none: a plain stroke
};
constexpr Brush brushes[] = {
    {tr("Round"), {}},
    {tr("Calligraphy"), BrushEffect{.angle = 45, .roundness = 25, .spacing = 110}},
    {tr("Flat marker"), BrushEffect{.angle = 0, .roundness = 15, .spacing = 110}},
    {tr("Ink stroke"), BrushEffect{BrushStyle::stretch, 0, 100, 110, 0, BrushShape::leaf}},
    {tr("Dots"), BrushEffect{BrushStyle::scatter, 0, 100, 110, 30, BrushShape::dot}},
    {tr("Stars"), BrushEffect{BrushStyle::scatter, 0, 100, 110, 30, BrushShape::star}},
    {tr("Leaves"), BrushEffect{BrushStyle::scatter, 0, 100, 110, 30, BrushShape::leaf}},
};

struct ChosenBrush {
    std::optional<BrushEffect> effect;
    std::uint32_t document = 0;  // whose symbol it paints with
};
// Without its symbol, which may be gone or belong to another drawing, a brush paints plain strokes.
std::optional<BrushEffect> brush_effect(const Editor& editor) {
    const auto& [effect, document] = editor.own<ChosenBrush>();
    if (!effect || !effect->symbol) return effect;
    const bool is_there =
        document == editor.document()->number && find_symbol(editor.shown()->drawing, *effect->symbol);
    return is_there ? effect : std::nullopt;
}

BrushEffect symbol_brush(BrushStyle style, Id symbol) {
    return {style, 0, 100, 110, style == BrushStyle::scatter ? 30.0 : 0.0, BrushShape::symbol, symbol};
}
Text symbol_brush_name(BrushStyle style, const std::string& symbol) {
    return fill(style == BrushStyle::scatter ? tr("{name}, scattered") : tr("{name}, stretched"), {{"name", symbol}});
}

Text brush_name(const Editor& editor) {
    const std::optional<BrushEffect> effect = brush_effect(editor);
    const auto known = std::ranges::find(brushes, effect, &Brush::effect);
    if (known != std::end(brushes)) return known->name;
    return symbol_brush_name(effect->style, find_symbol(editor.shown()->drawing, *effect->symbol)->name);
}

WidthProfile thin_at_both_ends() { return {{{0, 0}, {0.5, 1}, {1, 0}}}; }

// A short line in the color of the menu's words, sharp on fine screens too.
constexpr gui::Size sample{48, 12};
gui::Image brush_sample(const Document& drawing, const std::optional<BrushEffect>& effect, const Color& ink) {
    Stroke stroke{.paint = Solid{ink}};
    stroke.width = 7;
    stroke.cap = StrokeCap::round;
    if (!effect) stroke.profile = thin_at_both_ends();
    const Path line{move_to({4, 8}), cubic_to({16, 0}, {32, 12}, {44, 4})};
    Node object{.kind = PathObject{line, FillRule::non_zero, {{stroke}}}};
    if (effect) object.effects = {*effect};
    return sample_of(drawing, std::move(object), {0, 0, sample.width, sample.height}, 2 * sample.width);
}

void fill_brush_menu(Editor& editor, gui::Menu& menu) {
    menu.max_height = 420;
    const auto pictures = std::make_shared<gui::LazyPictures>();
    const Document drawing = editor.shown()->drawing;
    const Color ink = gui::rgb(gui::theme().foreground);
    const auto add = [&](Text name, const std::optional<BrushEffect>& effect) {
        const auto draw = [=, owner = gui::Weak(editor), number = std::to_string(menu.items.size())]() -> gui::El {
            const auto alive = owner.lock();
            if (!alive) return {};
            const auto make = [=] { return brush_sample(drawing, effect, ink); };
            const gui::Image picture = pictures->get(*alive, number, make);
            return picture ? gui::picture(picture).size(sample.width, sample.height) : gui::El();
        };
        const auto choose = [effect](Editor& editor) {
            editor.own<ChosenBrush>() = {effect, editor.document()->number};
            editor.notify();
        };
        menu.item(std::move(name), on(editor, choose))
            .checked(effect == brush_effect(editor))
            .sample(sample.width, draw);
    };
    for (const Brush& brush : brushes) add(brush.name, brush.effect);
    for (const auto& symbol : drawing.symbols)
        for (const BrushStyle style : {BrushStyle::scatter, BrushStyle::stretch})
            add(symbol_brush_name(style, symbol->name), symbol_brush(style, symbol->id));
}

// As wide as the pen was pressed, at some places along the line. None when it was pressed evenly.
std::optional<WidthProfile> pressed_widths(const Scribble& drawn) {
    constexpr std::size_t places = 24;
    if (std::ranges::none_of(drawn.pressures, [](float pressure) { return std::abs(pressure - 1) >= 0.02f; }))
        return {};
    const std::vector<Point>& points = drawn.points;
    std::vector<double> passed{0};
    for (std::size_t i = 1; i != points.size(); ++i)
        passed.push_back(passed.back() + distance(points[i - 1], points[i]));
    WidthProfile profile;
    const auto add = [&](std::size_t i) {
        profile.points.push_back(
            {passed[i] / std::max(passed.back(), 1e-9), std::clamp(drawn.pressures[i], 0.05f, 1.f)});
    };
    for (std::size_t i = 0; i < points.size(); i += std::max<std::size_t>(1, points.size() / places)) add(i);
    add(points.size() - 1);
    return profile;
}

Stroke brush_stroke(const Editor& editor, const Scribble& drawn, const Path& outline) {
    Stroke stroke = std::get<Stroke>(new_line_look(editor, outline).items[0]);
    stroke.width = tool_options(editor).brush_size;
    stroke.profile = pressed_widths(drawn);
    if (!stroke.profile && !brush_effect(editor)) stroke.profile = thin_at_both_ends();
    return stroke;
}

Node painted_line(const Editor& editor, const Scribble& drawn) {
    Path outline = smooth_outline(drawn);
    Stroke stroke = brush_stroke(editor, drawn, outline);
    if (stroke.profile && is_closed(outline)) {  // no step where it closes
        auto &start = stroke.profile->points.front(), &end = stroke.profile->points.back();
        start[1] = end[1] = (start[1] + end[1]) / 2;
    }
    Node line{.kind = PathObject{std::move(outline), FillRule::non_zero, {{std::move(stroke)}}}};
    if (const auto effect = brush_effect(editor)) line.effects = {*effect};
    return line;
}
void paint_line(Editor& editor, const Scribble& drawn) {
    if (drawn.points.size() > 1) add_new_object(editor, tr("Brush"), painted_line(editor, drawn));
}

struct BrushTool final : CanvasTool {
    Drag press(Editor& editor, const Pointer& p) override {
        return has_editable_layer(editor) ? freehand(p, 1.5, paint_line, painted_line) : nullptr;
    }
    void overlay(const Editor& editor, CanvasOverlay& o) const override {
        o.tip(editor.pointer, tool_options(editor).brush_size);
    }
    void options(Editor& editor, ContextBar& bar) const override {
        bar.add(gui::MenuButton{
            .id = "ctx-brush-kind",
            .label = brush_name(editor),
            .menu = on(editor, fill_brush_menu),
            .tooltip = tr("Paints the line with a pen tip, scattered copies of a shape or one "
                          "shape stretched along it. Pro terms: calligraphic, scatter and art "
                          "brush.")});
        add_brush_size(bar);
    }
};

}  // namespace

extern const ToolKind brush_tool{
    .id = "brush",
    .command = "vector::ToolBrush",
    .keys = canvas("b"),
    .find = {"Paintbrush Tool"},
    .icon = "paintbrush",
    .label = tr("Brush", "tool"),
    .name = tr("Brush"),
    .description = tr("Paint strokes that follow your pen pressure. Also called: Paintbrush."),
    .hint = tr("Drag to paint. With a pen, press harder for a thicker stroke."),
    .make = new_tool<BrushTool>,
};
