#include "gallery.h"
#include "ui/doc_title.h"
#include "ui/icon_button.h"
#include "ui/segmented_control.h"
#include "ui/text_button.h"
#include "ui/title_bar.h"
#include "ui/toast.h"

using namespace gui;

namespace {

El icon_button(Shown state, Window&) {
    return row().add(IconButton{.id = "it",
                                .icon = {"undo-2"},
                                .on_click = [] {},
                                .selected = state == Shown::selected,
                                .disabled = state == Shown::disabled});
}

template <ButtonVariant variant, ButtonSize size>
El text_button(Shown state, Window&) {
    if (state == Shown::selected) return {};
    return row().add(TextButton{.id = "it",
                                .label = tr("Skip tour"),
                                .on_click = [] {},
                                .variant = variant,
                                .size = size,
                                .icon = {variant == ButtonVariant::danger ? "trash" : ""},
                                .disabled = state == Shown::disabled});
}

El segments(Shown state, Window&) {
    if (state > Shown::selected || state == Shown::pressed) return {};
    return row().add(SegmentedControl{.id = "it",
                                      .segments = {{tr("System")}, {tr("Light")}, {tr("Dark")}},
                                      .selected = state == Shown::selected ? 1u : 0u});
}

El compact_segments(Shown state, Window&) {
    if (state > Shown::selected || state == Shown::pressed) return {};
    return row().add(SegmentedControl{.id = "it",
                                      .segments = {{tr("Simple"), {"shapes"}}, {{}, {"settings"}, {tr("Advanced")}}},
                                      .selected = state == Shown::selected ? 1u : 0u,
                                      .compact = true});
}

El title_bar(Window& window) {
    window.title("Plakat");
    set_menus({{"Datei", {}}, {"Bearbeiten", {}}});
    const auto button = [](const char* icon, Text tip) {
        return row().add(IconButton{.id = icon, .icon = {icon}, .tip = {tip}, .on_click = [] {}});
    };
    const auto child = [&](const char* icon, Text tip) {
        return OverflowChild{button(icon, tip), Menu::Item{.label = tip, .run = [] {}, .symbol = {icon}}};
    };
    return col().cover().add(
        TitleBar{.leading = {button("house", tr("Start")), button("undo-2", tr("Undo")), button("redo-2", tr("Redo"))},
                 .trailing = {child("search", "Suchen"), child("component", "Symbole"), child("layers", "Ebenen"),
                              child("sliders-horizontal", "Eigenschaften")},
                 .title = row().add(DocTitle{"Plakat für das Sommerfest", "Gesichert", hex("#f2711c"), {"pen-tool"}}),
                 .menu = MenuStrip{window.size().width < 700},
                 .keep_title_width = window.size().width < 700});
}
void open_more(Stage& stage) { stage.click("title-bar-trailing-more-button"); }
void point_at_close(Stage& stage) { stage.hover("close"); }

El with_tip(Window&) {
    return row().cover().justify(Center).pad(12).items(Start).add(
        IconButton{.id = "it",
                   .icon = {"group"},
                   .tip = {"Gruppieren", "Hält die gewählten Objekte zusammen, damit sie sich gemeinsam bewegen.",
                           "ctrl-g", "Bündeln"}});
}
void wait_for_tip(Stage& stage) {
    stage.hover("it");
    stage.advance(600);
}

El with_toast(Window& window) { return row().cover().add(toast_view(window)); }
void notify(Stage& stage) {
    show_toast({"Das Bild fehlt. Die Datei wurde verschoben.", Toast::Action{"Suchen …", [] {}}});
    stage.advance(200);
}

}  // namespace

std::span<const GalleryRow> program_rows() {
    static constexpr GalleryRow rows[] = {
        {"Icon button", {48, 44}, icon_button},
        {"Large button", {130, 56}, text_button<ButtonVariant::primary, ButtonSize::large>},
        {"Secondary", {130, 48}, text_button<ButtonVariant::secondary, ButtonSize::medium>},
        {"Ghost", {130, 44}, text_button<ButtonVariant::ghost, ButtonSize::small>},
        {"Danger", {130, 44}, text_button<ButtonVariant::danger, ButtonSize::small>},
        {"Segments", {250, 48}, segments},
        {"Compact segments", {250, 48}, compact_segments},
    };
    return rows;
}

std::span<const GalleryScene> program_scenes() {
    static constexpr GalleryScene scenes[] = {
        {"Title bar", {1150, 44}, title_bar, point_at_close},
        {"Narrow title bar", {650, 180}, title_bar, open_more},
        {"Tip", {320, 180}, with_tip, wait_for_tip},
        {"Notice", {560, 100}, with_toast, notify},
    };
    return scenes;
}
