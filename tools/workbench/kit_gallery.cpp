#include "gallery.h"
#include "gui/kit/controls.h"
#include "gui/kit/input.h"
#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "gui/kit/popover.h"

using namespace gui;

namespace {

template <ButtonKind kind>
El button(Shown state, Window&) {
    return row().add(Button{.id = "it",
                            .label = "Übernehmen",
                            .kind = kind,
                            .selected = state == Shown::selected,
                            .disabled = state == Shown::disabled});
}

El icon_button(Shown state, Window&) {
    return row().add(Button{.id = "it",
                            .label = "Effekt hinzufügen",
                            .icon = {"plus"},
                            .kind = ButtonKind::quiet,
                            .selected = state == Shown::selected,
                            .disabled = state == Shown::disabled});
}

El menu_button(Shown state, Window&) {
    if (state == Shown::pressed) return {};  // opens the menu
    return row().add(MenuButton{.id = "it",
                                .label = "Anordnen",
                                .menu = [](Menu& menu) { menu.item("Nach vorn", [] {}); },
                                .selected = state == Shown::selected,
                                .disabled = state == Shown::disabled});
}

El drop_down(Shown state, Window&) {
    if (state == Shown::selected || state == Shown::pressed) return {};
    return col().w(130).add(DropDown<int>{
        .id = "it", .choices = {{"Millimeter", 1}, {"Zoll", 2}}, .value = 1, .disabled = state == Shown::disabled});
}

El check_box(Shown state, Window&) {
    return row().add(CheckBox{.id = "it",
                              .label = "Nur gerade Linien",
                              .checked = state == Shown::selected,
                              .disabled = state == Shown::disabled});
}

El toggle(Shown state, Window&) {
    return row().add(Switch{.id = "it", .on = state == Shown::selected, .disabled = state == Shown::disabled});
}

El text_field(Shown state, Window& window) {
    if (state == Shown::selected) return {};
    const auto input = *window.state<Entity<TextInput>>("input", [] {
        auto input = make<TextInput>("Name");
        input->set_text("Hintergrund");
        return input;
    });
    return col().w(140).add(TextField{.input = input, .id = "it", .disabled = state == Shown::disabled});
}

El number_field(Shown state, Window&) {
    if (state == Shown::selected || state == Shown::disabled) return {};
    return row().w(140).add(NumField{.id = "it", .value = 12.5, .label = "Breite", .unit = "mm"});
}

struct Undo {
    static constexpr auto name = "gallery::Undo";
    bool operator==(const Undo&) const = default;
};

void fill_menu(Menu& menu) {
    menu.item("Rückgängig", Undo{});
    menu.separator();
    menu.heading("Absatzformate");
    menu.item("Fließtext", [] {}).checked();
    menu.item("Überschrift", [] {});
    menu.item("Auswahl als neues Format sichern", [] {}).disabled();
    menu.separator();
    menu.submenu("Zuletzt benutzt", [](Menu& recent) {
        recent.item("Plakat.qvec", [] {}).icon("file-text");
        recent.item("Logo.qvec", [] {}).icon("file-text");
    });
}

El with_menu(Window&) {
    return row().cover().pad(16).items(Start).add(MenuButton{.id = "menu", .label = "Fließtext", .menu = fill_menu});
}

void open_menu(Stage& stage) {
    bind_keys({{"ctrl-z", Undo{}}});
    stage.click("menu");
    stage.hover("menu/Zuletzt benutzt");
    stage.advance(300);
}

El with_tooltip(Window&) {
    return row().cover().center().add(
        Button{.id = "undo", .icon = {"undo-2"}, .kind = ButtonKind::quiet, .action = Undo{}, .tooltip = "Rückgängig"});
}

void show_tooltip(Stage& stage) {
    bind_keys({{"ctrl-z", Undo{}}});
    stage.hover("undo");
    stage.advance(600);
}

void ask(Stage& stage) {
    stage.window().prompt("Änderungen an „Plakat“ vor dem Schließen sichern?",
                          "Was seit dem letzten Sichern dazukam, geht sonst verloren.",
                          {"Sichern", "Nicht sichern", "Abbrechen"}, [](std::size_t) {});
}

struct Sheet final : View {
    bool straight = true;
    El render(Window&) override {
        const auto labelled = [](std::string_view label, El control) {
            return row().items(Center).gap(8).add(text(label).w(88).shrink(0), control);
        };
        return col().gap(12).add(
            text("Umriss vergrößern").font(18, 24, 600),
            labelled("Abstand", row().fill().add(NumField{.id = "distance", .value = 10, .unit = "pt"})),
            labelled("Ecken", col().fill().add(DropDown<int>{.id = "corners", .choices = {{"Rund", 0}, {"Spitz", 1}}})),
            CheckBox{.id = "straight", .label = "Nur gerade Linien", .checked = straight},
            row().justify(End).gap(8).add(Button{.id = "cancel", .label = "Abbrechen"},
                                          Button{.id = "ok", .label = "Anwenden", .kind = ButtonKind::primary}));
    }
};
void open_sheet(Stage& stage) { stage.window().open_dialog(make<Sheet>(), 400); }

El with_popover(Window& window) {
    const auto open = window.state<bool>("colour");
    El swatch = row().id("colour").size(28).radius(14).bg(hex("#2f7bf6")).on_click([open] { open.set(true); });
    if (open)
        swatch.add(Popover{.content =
                               [](Window&) {
                                   return col().gap(8).w(160).add("Farbe",
                                                                  TextField{.input = make<TextInput>("RRGGBB")},
                                                                  Button{.id = "apply", .label = "Übernehmen"});
                               },
                           .on_close = [open] { open.set(false); }});
    return row().cover().pad(16).items(Start).add(swatch);
}
void open_popover(Stage& stage) { stage.click("colour"); }

El nothing(Window&) { return row(); }

}  // namespace

std::span<const GalleryRow> kit_rows() {
    static constexpr GalleryRow rows[] = {
        {"Button", {130, 40}, button<ButtonKind::normal>},
        {"Primary button", {130, 40}, button<ButtonKind::primary>},
        {"Quiet button", {170, 40}, icon_button},
        {"Danger button", {130, 40}, button<ButtonKind::danger>},
        {"Menu button", {130, 40}, menu_button},
        {"Drop-down", {150, 40}, drop_down},
        {"Check box", {160, 40}, check_box},
        {"Switch", {60, 40}, toggle},
        {"Text field", {160, 40}, text_field},
        {"Number field", {160, 40}, number_field},
    };
    return rows;
}

std::span<const GalleryScene> kit_scenes() {
    static constexpr GalleryScene scenes[] = {
        {"Menu", {560, 300}, with_menu, open_menu},          {"Popover", {240, 190}, with_popover, open_popover},
        {"Tooltip", {200, 140}, with_tooltip, show_tooltip}, {"Question", {560, 260}, nothing, ask},
        {"Sheet", {560, 300}, nothing, open_sheet},
    };
    return scenes;
}
