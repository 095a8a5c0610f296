#include <array>

#include "gallery.h"
#include "ui/checklist.h"
#include "ui/color_picker.h"
#include "ui/custom_color.h"
#include "ui/doc_title.h"
#include "ui/empty_state.h"
#include "ui/help_section.h"
#include "ui/icon_button.h"
#include "ui/segmented_control.h"
#include "ui/slider.h"
#include "ui/text_button.h"
#include "ui/title_bar.h"
#include "ui/toast.h"
#include "ui/tour.h"

using namespace gui;

namespace {

El icon_button(Shown state, Window&) {
    return row().add(IconButton{
        .id = "it",
        .icon = {"undo-2"},
        .on_click = [] {},
        .selected = state == Shown::selected,
        .disabled = state == Shown::disabled});
}

template <ButtonVariant variant, ButtonSize size>
El text_button(Shown state, Window&) {
    if (state == Shown::selected) return {};
    return row().add(TextButton{
        .id = "it",
        .label = tr("Skip tour"),
        .on_click = [] {},
        .variant = variant,
        .size = size,
        .icon = {variant == ButtonVariant::danger ? "trash" : ""},
        .disabled = state == Shown::disabled});
}

El segments(Shown state, Window&) {
    if (state > Shown::selected || state == Shown::pressed) return {};
    return row().add(SegmentedControl{
        .id = "it",
        .segments = {{tr("System")}, {tr("Light")}, {tr("Dark")}},
        .selected = state == Shown::selected ? 1u : 0u});
}

El compact_segments(Shown state, Window&) {
    if (state > Shown::selected || state == Shown::pressed) return {};
    return row().add(SegmentedControl{
        .id = "it",
        .segments = {{tr("Simple"), {"shapes"}}, {{}, {"settings"}, {tr("Advanced")}}},
        .selected = state == Shown::selected ? 1u : 0u,
        .compact = true});
}

El title_bar(Window& window) {
    window.title("Poster");
    set_menus([] { return std::vector<AppMenu>{{tr("File"), {}}, {tr("Edit"), {}}}; });
    const auto button = [](const char* icon, Text tip) {
        return row().add(IconButton{.id = icon, .icon = {icon}, .tip = {tip}, .on_click = [] {}});
    };
    const auto child = [&](const char* icon, Text tip) {
        return OverflowChild{button(icon, tip), MenuEntry{.label = tip, .run = [] {}, .symbol = {icon}}};
    };
    return col().cover().add(TitleBar{
        .leading = {button("house", tr("Start screen")), button("undo-2", tr("Undo")), button("redo-2", tr("Redo"))},
        .trailing = {child("search", tr("Find a command")), child("group", tr("Group")), child("layers", tr("Layers")),
                     child("circle-question-mark", tr("Help"))},
        .title = row().add(DocTitle{"Poster for the summer party", tr("Saved"), hex("#f2711c"), {"pen-tool"}}),
        .menu = MenuStrip{window.size().width < 700},
        .keep_title_width = window.size().width < 700});
}
void open_more(Stage& stage) { stage.click("title-bar-trailing-more-button"); }
void point_at_close(Stage& stage) { stage.hover("close"); }

El with_tip(Window&) {
    return row().cover().justify(Center).pad(12).items(Start).add(IconButton{
        .id = "it",
        .icon = {"group"},
        .tip = {
            tr("Group"), tr("Keep the selected shapes together so they move as one."), "ctrl-g", tr("Merge layers")}});
}
void wait_for_tip(Stage& stage) {
    stage.hover("it");
    stage.advance(600);
}

El with_toast(Window& window) { return row().cover().add(toast_view(window)); }
void notify(Stage& stage) {
    show_toast({tr("This file can’t be opened. It may be damaged."), Toast::Action{tr("Undo"), [] {}}, true});
    stage.advance(200);
}

template <TrackStyle style>
El slider(Shown state, Window&) {
    if (state == Shown::disabled || state == Shown::selected) return {};
    return col().id("it").w(200).shrink(0).add(Slider{
        .id = "slider",
        .label = tr("Brightness"),
        .suffix = "%",
        .value = style == TrackStyle::plain ? 30 : 65,
        .default_value = style == TrackStyle::plain ? 50.0 : 0,
        .track_style = style});
}

El color_trigger(Shown state, Window&) {
    if (state == Shown::pressed) return {};
    if (state == Shown::selected)
        return row().add(ColorTrigger{.id = "it", .color = Rgb{47, 123, 246}, .active = true});
    return row().add(CustomColor{.id = "it", .color = rgb_color(0x2f7bf6), .enabled = state != Shown::disabled});
}

El no_color(Shown state, Window&) {
    if (state == Shown::pressed || state == Shown::selected) return {};
    return row().add(CustomColor{.id = "it", .no_color = true, .enabled = state != Shown::disabled});
}

El with_picker(Window&) {
    return row().cover().pad(16).items(Start).add(CustomColor{.id = "fill", .color = rgb_color(0x2f7bf6)});
}
void open_picker(Stage& stage) {
    const RecentColors::Slots recent{Rgb{47, 123, 246}, Rgb{242, 113, 28}, Rgb{62, 207, 122}, Rgb{24, 24, 27}};
    set_global(RecentColors{[recent] { return recent; }, [](const RecentColors::Slots&) {}});
    stage.click("fill");
    stage.hover("color-s");
}

El with_tour(Window& window) {
    const auto tour = *window.state<Entity<Tour>>("tour", [&] {
        const auto tour = make<Tour>();
        defer([tour, &window] {
            tour->start(
                {{"pen", tr("Pen"),
                  tr("Click for a corner, drag for a curve. Click the first point to close the shape.")},
                 {"hand", tr("Hand"), {}}},
                window);
        });
        return tour;
    });
    const auto tool = [](const char* icon) {
        return tour_target(row().add(IconButton{.id = icon, .icon = {icon}, .on_click = [] {}}), icon);
    };
    return col().cover().pad(16).gap(4).items(Start).add(
        tool("pen-tool"), tool("pencil"), tour_target(tool("hand"), "pen"), tour_target(tool("type"), "hand"), tour);
}
void wait_for_tour(Stage& stage) { stage.advance(300); }

El with_checklist(Window&) {
    return row().cover().center().add(Checklist{
        .id = "guide",
        .title = tr("Artboards"),
        .steps = {{tr("Edit points"), true}, {tr("Fill Colour")}, {tr("Export As")}},
        .hint = tr("Click to fill the selection with it. Also called: Color Guide."),
        .on_close = [] {}});
}

El with_empty_state(Window&) {
    return row().cover().items(Center).add(EmptyState{
        "none",
        {"search"},
        tr("There is nothing to export there."),
        tr("Add, move and resize artboards. Each one exports as its own file."),
        EmptyState::Action{tr("New Document…"), [] {}}});
}

El with_help_section(Window&) {
    return col().cover().add(HelpSection{
        "colours",
        tr("Fill Colour"),
        tr("Click to fill the selection with it. Also called: Color Guide."),
        {row().gap(6).each(std::array{"#2f7bf6", "#f2711c", "#18181b"}, [](const char* color) {
            return row().size(20).radius(10).bg(hex(color));
        })}});
}
void reach_by_keyboard(Stage& stage) { stage.key("tab"); }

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
        {"Slider", {216, 56}, slider<TrackStyle::plain>},
        {"Temperature", {216, 56}, slider<TrackStyle::blue_to_amber>},
        {"Tint", {216, 56}, slider<TrackStyle::green_to_magenta>},
        {"Colour", {48, 40}, color_trigger},
        {"No colour", {48, 40}, no_color},
    };
    return rows;
}

std::span<const GalleryScene> program_scenes() {
    static constexpr GalleryScene scenes[] = {
        {"Title bar", {1150, 44}, title_bar, point_at_close},
        {"Narrow title bar", {650, 180}, title_bar, open_more},
        {"Tip", {320, 180}, with_tip, wait_for_tip},
        {"Notice", {560, 100}, with_toast, notify},
        {"Colour picker", {300, 590}, with_picker, open_picker},
        {"Tour", {420, 320}, with_tour, wait_for_tour},
        {"Guide", {330, 240}, with_checklist},
        {"Empty list", {300, 260}, with_empty_state},
        {"Explained section", {280, 130}, with_help_section, reach_by_keyboard},
    };
    return scenes;
}
