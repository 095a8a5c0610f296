#include "editor/inspector/nothing_selected.h"

#include "editor/actions.h"
#include "editor/controls/rows.h"
#include "gui/kit/controls.h"
#include "ui/custom_color.h"
#include "ui/help_section.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

El color_row(Editor& editor, Tr label, const std::string& id, std::optional<Color> Editor::*paint, Color otherwise) {
    const std::optional<Color>& color = editor.*paint;
    return labelled_row(
        label,
        row().items(Center).gap(8).add(
            CustomColor{.id = "default-" + id,
                        .color = color.value_or(otherwise),
                        .none = !color,
                        .on_change = on(editor, set_new_color, paint),
                        .name = label},
            IconButton{.id = "default-no-" + id,
                       .icon = {"slash"},
                       .tip = {tr("No colour")},
                       .on_click = on(editor, set_new_color, paint, std::nullopt),
                       .disabled = !color}));
}

}  // namespace

void set_new_color(Editor& editor, std::optional<Color> Editor::*paint, const std::optional<Color>& color) {
    editor.*paint = color;
    editor.notify();
}

El new_shapes_section(Editor& editor, const Inspected&) {
    const El fill = color_row(editor, tr("Fill"), "fill", &Editor::fill, {1, 1, 1, 1});
    const El stroke = color_row(editor, tr("Stroke"), "stroke", &Editor::stroke, {});
    return col().add(HelpSection{
        .id = "new-objects",
        .title = tr("New shapes"),
        .body = tr("Nothing is selected. These colours go on the next shapes you draw."),
        .children = {fill, stroke}});
}

El document_section(Editor&, const Inspected&) {
    return panel_section(tr("Document"))
        .add(row()
                 .wrap()
                 .gap(6)
                 .margin({.left = -12})
                 .add(Button{.id = "doc-setup",
                             .label = tr("Document Setup…"),
                             .icon = {"ruler"},
                             .kind = ButtonKind::quiet,
                             .action = action("vector::DocumentSetup")},
                      Button{.id = "doc-place",
                             .label = tr("Place Image or Drawing…"),
                             .icon = {"image"},
                             .kind = ButtonKind::quiet,
                             .action = action("vector::Place"),
                             .tooltip = tr("Place Image or Drawing…"),
                             .tooltip_detail = tr("Put a PNG, JPEG, SVG, DXF, PDF or AI file into this document.")}));
}
