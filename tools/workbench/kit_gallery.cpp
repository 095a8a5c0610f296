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
    return row().add(Button{
        .id = "it",
        .label = tr("Apply"),
        .kind = kind,
        .selected = state == Shown::selected,
        .disabled = state == Shown::disabled});
}

El icon_button(Shown state, Window&) {
    return row().add(Button{
        .id = "it",
        .label = tr("Round corners"),
        .icon = {"plus"},
        .kind = ButtonKind::quiet,
        .selected = state == Shown::selected,
        .disabled = state == Shown::disabled});
}

El menu_button(Shown state, Window&) {
    if (state == Shown::pressed) return {};  // opens the menu
    return row().add(MenuButton{
        .id = "it",
        .label = tr("Arrange"),
        .menu = [](Menu& menu) { menu.item(tr("Bring to Front"), [] {}); },
        .selected = state == Shown::selected,
        .disabled = state == Shown::disabled});
}

El drop_down(Shown state, Window&) {
    if (state == Shown::selected || state == Shown::pressed) return {};
    return col().w(130).add(DropDown<int>{
        .id = "it",
        .choices = {{tr("Rounded"), 1}, {tr("Sharp"), 2}},
        .value = 1,
        .disabled = state == Shown::disabled});
}

El check_box(Shown state, Window&) {
    return row().add(CheckBox{
        .id = "it",
        .label = tr("Transparent background"),
        .checked = state == Shown::selected,
        .disabled = state == Shown::disabled});
}

El toggle(Shown state, Window&) {
    return row().add(Switch{.id = "it", .on = state == Shown::selected, .disabled = state == Shown::disabled});
}

El text_field(Shown state, Window& window) {
    if (state == Shown::selected) return {};
    const auto input = *window.state<Entity<TextInput>>("input", [] {
        auto input = make<TextInput>();
        input->set_text(tr("Untitled"));
        return input;
    });
    return col().w(140).add(TextField{.input = input, .id = "it", .disabled = state == Shown::disabled});
}

El number_field(Shown state, Window&) {
    if (state == Shown::selected || state == Shown::disabled) return {};
    return row().w(160).add(NumField{.id = "it", .value = 12.5, .label = tr("Width"), .unit = "mm"});
}

struct Undo {
    static constexpr auto name = "gallery::Undo";
    bool operator==(const Undo&) const = default;
};

void fill_menu(Menu& menu) {
    menu.item(tr("Undo"), Undo{});
    menu.separator();
    menu.heading(tr("Corners"));
    menu.item(tr("Rounded"), [] {}).checked();
    menu.item(tr("Sharp"), [] {});
    menu.item(tr("Turn Stroke into Shape"), [] {}).disabled();
    menu.separator();
    menu.submenu(tr("Open Recent"), [](Menu& recent) {
        recent.item("Poster.qvec", [] {}).icon("file-text");
        recent.item("Logo.qvec", [] {}).icon("file-text");
    });
}

El with_menu(Window&) {
    return row().cover().pad(16).items(Start).add(MenuButton{.id = "menu", .label = tr("Rounded"), .menu = fill_menu});
}

void open_menu(Stage& stage) {
    bind_keys({{"ctrl-z", Undo{}}});
    stage.click("menu");
    stage.hover("menu/Open Recent");
    stage.advance(300);
}

El with_tooltip(Window&) {
    return row().cover().center().add(
        Button{.id = "undo", .icon = {"undo-2"}, .kind = ButtonKind::quiet, .action = Undo{}, .tooltip = tr("Undo")});
}

void show_tooltip(Stage& stage) {
    bind_keys({{"ctrl-z", Undo{}}});
    stage.hover("undo");
    stage.advance(600);
}

void ask(Stage& stage) {
    const auto shown = [](Tr text) { return std::string(text.text()); };
    stage.window().prompt(
        fill(tr("Save the changes to “{name}” before closing?"), {{"name", "Poster"}}),
        shown(tr("The changes since you last saved are lost, and so are their undo steps.")),
        {shown(tr("Save")), shown(tr("Don’t Save")), shown(tr("Cancel"))}, [](std::size_t) {});
}

struct Sheet final : View {
    bool straight = true;
    El render(Window&) override {
        const auto labelled = [](std::string_view label, El control) {
            return row().items(Center).gap(8).add(text(label).w(88).shrink(0), control);
        };
        return col().gap(12).add(
            text(tr("Round corners")).font(18, 24, 600),
            labelled(tr("Distance"), row().fill().add(NumField{.id = "distance", .value = 10, .unit = "pt"})),
            labelled(
                tr("Corners"),
                col().fill().add(DropDown<int>{.id = "corners", .choices = {{tr("Rounded"), 0}, {tr("Sharp"), 1}}})),
            CheckBox{.id = "straight", .label = tr("Transparent background"), .checked = straight},
            row().justify(End).gap(8).add(Button{.id = "cancel", .label = tr("Cancel")},
                                          Button{.id = "ok", .label = tr("Apply"), .kind = ButtonKind::primary}));
    }
};
void open_sheet(Stage& stage) { stage.window().open_dialog(make<Sheet>(), 400); }

El with_popover(Window& window) {
    const auto open = window.state<bool>("colour");
    El swatch = row().id("colour").size(28).radius(14).bg(hex("#2f7bf6")).on_click([open] { open.set(true); });
    if (open)
        swatch.add(Popover{
            .content =
                [](Window&) {
                    return col().gap(8).w(160).add(
                        tr("Colour").text(), TextField{.input = make<TextInput>("RRGGBB")},
                        Button{.id = "apply", .label = tr("Apply")});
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
        {"Number field", {180, 40}, number_field},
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
