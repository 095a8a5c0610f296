#include "editor/inspector/fill.h"

#include "document/commands/appearance.h"
#include "document/bounds.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "editor/inspector/mixer.h"
#include "gui/kit/theme.h"
#include "ui/custom_color.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

FillKind kind_of(const Fill* fill) {
    if (!fill) return FillKind::none;
    const Gradient* gradient = std::get_if<Gradient>(&fill->paint);
    if (!gradient) return FillKind::color;
    return gradient->kind == GradientKind::linear ? FillKind::linear : FillKind::radial;
}

std::optional<Paint> paint_of(FillKind kind, const Color& color, const Rect& box) {
    switch (kind) {
        case FillKind::none: return {};
        case FillKind::color: return Solid{color};
        case FillKind::linear: return fade_to_white(GradientKind::linear, color, box);
        case FillKind::radial: return fade_to_white(GradientKind::radial, color, box);
    }
    return {};
}

El code_of(const Fill* fill) {
    El shown = row().fill().min_w(0).font(13, 18);
    if (!fill) return shown.color(theme().muted_foreground).add(tr("No colour"));
    return shown.monospaced().add(color_code(fill->paint.sample_color()).substr(1));
}

}  // namespace

std::optional<Rect> own_bounds(const Document& document, const Node& node) {
    Node alone = node;
    alone.transform = {};
    return node_bounds(document, alone, {}, Extent::geometric);
}

Gradient fade_to_white(GradientKind kind, const Color& color, const Rect& box) {
    const Point center = box.center();
    Gradient fade{.kind = kind, .stops = {{0, color}, {1, {1, 1, 1, 1}}}};
    if (kind == GradientKind::linear) {
        fade.start = {box.x0, center.y};
        fade.end = {box.x1, center.y};
    } else {
        fade.start = center;
        fade.end = {center.x + std::max(box.width(), box.height()) / 2, center.y};
    }
    return fade;
}

void choose_fill(Editor& editor, const Color& color) {
    editor.fill = color;
    edit(editor, tr("Fill colour"), [&](Edit& e) { set_selection_fill(e.drawing(), e.selection, color); });
    editor.notify();
}

void remove_fill(Editor& editor) {
    edit(editor, tr("No Fill"), [](Edit& e) { set_selection_fill(e.drawing(), e.selection, {}); });
}

void set_fill_kind(Editor& editor, FillKind kind) {
    edit(editor, tr("Fill colour"), [&](Edit& e) {
        for (Node* node : e.nodes()) {
            Appearance* look = appearance(*node);
            const auto box = look ? own_bounds(e.drawing(), *node) : std::nullopt;
            if (!box) continue;
            const Fill* fill = first_visible_fill(*look);
            set_fill(*look, paint_of(kind, fill ? fill->paint.sample_color() : editor.fill.value_or(Color()), *box));
        }
    });
}

void set_fill_rule(Editor& editor, FillRule rule) {
    edit(editor, tr("Overlap fill"), [&](Edit& e) {
        for (Node* node : e.nodes())
            if (PathObject* path = std::get_if<PathObject>(&node->kind)) path->fill_rule = rule;
    });
}

El overlap_section(Editor& editor, const Inspected& inspected) {
    const Text title = tr("Where shapes overlap");
    return panel_section(title).add(
        row()
            .id("fill-rule-tip")
            .tooltip(Tip{title, tr("Holes: every second overlap is cut out (even-odd). Filled: overlaps stay filled "
                                   "unless drawn the other way (non-zero).")})
            .add(Choices<FillRule>{.id = "fill-rule",
                                   .choices = {{tr("Holes"), FillRule::even_odd}, {tr("Filled"), FillRule::non_zero}},
                                   .value = inspected.as<PathObject>()->fill_rule,
                                   .on_change = on(editor, set_fill_rule)}));
}

El fill_section(Editor& editor, const Inspected& inspected) {
    const Fill* fill = inspected.fill();
    const FillKind kind = kind_of(fill);
    const Color color = fill ? fill->paint.sample_color() : Color{1, 1, 1, 1};
    El section = panel_section(tr("Fill"))
                     .add(row().items(Center).gap(8).add(
                              CustomColor{.id = "fill-colour", .color = color, .on_change = on(editor, choose_fill)},
                              code_of(fill),
                              IconButton{.id = "fill-none",
                                         .icon = {"slash"},
                                         .tip = {tr("No Fill")},
                                         .on_click = on(editor, remove_fill),
                                         .selected = !fill}),
                          Choices<FillKind>{.id = "fill-kind",
                                            .choices = {{tr("None", "fill"), FillKind::none},
                                                        {tr("Colour"), FillKind::color},
                                                        {tr("Fade", "fill"), FillKind::linear},
                                                        {tr("Circle", "fade"), FillKind::radial}},
                                            .value = kind,
                                            .on_change = on(editor, set_fill_kind)});
    if (inspected.advanced && kind == FillKind::color) section.add(color_mixer(editor, color));
    return section;
}
