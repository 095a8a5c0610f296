#include "editor/inspector/fill.h"

#include "editor/commands/colors.h"
#include "editor/controls/rows.h"
#include "editor/inspector/gradient.h"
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

El code_of(const Fill* fill) {
    El shown = row().id("fill-code").fill().min_w(0).font(13, 18);
    if (!fill) return shown.color(theme().muted_foreground).add(tr("No colour"));
    return shown.monospaced().add(color_code(fill->paint.sample_color()).substr(1));
}

}  // namespace

El overlap_section(Editor& editor, const Inspected& inspected) {
    const Text title = tr("Where shapes overlap");
    return panel_section(title).add(
        row()
            .id("fill-rule-tip")
            .tooltip(Tip{title, tr("Holes: every second overlap is cut out (even-odd). Filled: overlaps stay filled "
                                   "unless drawn the other way (non-zero).")})
            .add(Choices<FillRule>{
                .id = "fill-rule",
                .choices = {{tr("Holes"), FillRule::even_odd}, {tr("Filled"), FillRule::non_zero}},
                .value = inspected.as<PathObject>()->fill_rule,
                .on_change = on_edit(editor, tr("Overlap fill"), set_fill_rule)}));
}

El fill_section(Editor& editor, const Inspected& inspected) {
    const Fill* fill = inspected.fill();
    const FillKind kind = kind_of(fill);
    const Color color = fill ? fill->paint.sample_color() : Color{1, 1, 1, 1};
    El section =
        panel_section(tr("Fill"))
            .add(row().items(Center).gap(8).add(
                     CustomColor{.id = "fill-colour",
                                 .color = color,
                                 .none = !fill,
                                 .on_change = on(editor, choose_fill),
                                 .on_follow = on(editor, preview_fill),
                                 .code = code_of(fill),
                                 .name = tr("Fill")},
                     IconButton{.id = "fill-none",
                                .icon = {"slash"},
                                .tip = {tr("No Fill")},
                                .on_click = on(editor, remove_fill),
                                .selected = !fill}),
                 Choices<FillKind>{
                     .id = "fill-kind",
                     .choices = {{tr("None", "fill"), FillKind::none},
                                 {tr("Colour"), FillKind::color},
                                 {tr("Fade", "fill"), FillKind::linear},
                                 {tr("Circle", "fade"), FillKind::radial}},
                     .value = kind,
                     .on_change = on(editor, choose_fill_kind)});
    if (inspected.advanced && kind == FillKind::color) section.add(color_mixer(editor, color));
    if (const Gradient* gradient = fill ? std::get_if<Gradient>(&fill->paint) : nullptr)
        section.add(gradient_controls(editor, *gradient, inspected.advanced));
    return section;
}
