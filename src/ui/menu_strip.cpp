/*
 * Shows the application's menus as buttons. In compact form a single button holds every menu as a
 * submenu; otherwise each menu has a button of its own. Both ways end in `fill_menu`, which turns
 * items into menu entries and calls itself for submenus.
 */
#include "ui/menu_strip.h"

#include "gui/kit/menu.h"
#include "gui/kit/theme.h"
#include "gui/window/app.h"

using namespace gui;

static void fill_menu(Menu& menu, const std::vector<MenuItem>& items) {
    for (const MenuItem& item : items) switch (item.kind) {
            case MenuItem::Kind::action:
                menu.item(item.label, item.action).checked(item.checked).disabled(item.disabled);
                break;
            case MenuItem::Kind::separator: menu.separator(); break;
            case MenuItem::Kind::submenu:
                // The filler takes its own copy of the items, so it doesn't depend on the list it
                // was made from when it runs.
                menu.submenu(item.label, [items = item.items](Menu& submenu) { fill_menu(submenu, items); });
                break;
        }
}

El MenuStrip::render(Window& window) const {
    if (compact) {
        const auto fill = [](Menu& menu) {
            for (const AppMenu& one : menus())
                menu.submenu(one.name, [items = one.items](Menu& submenu) { fill_menu(submenu, items); });
        };
        const MenuButton button{
            .id = "app-menu", .icon = {"menu"}, .kind = ButtonKind::quiet, .menu = fill, .tooltip = tr("Menu")};
        return row().add(button.render(window).color(theme().muted_foreground));
    }
    return row().gap(2).each(menus(), [](const AppMenu& menu, std::size_t i) {
        return row().add(MenuButton{
            .id = {"app-menu", i},
            .label = menu.name,
            .trailing_icon = {},
            .kind = ButtonKind::quiet,
            .menu = [i](Menu& menu) {
                // Asks for the menus again when it is filled. There may be fewer by then, so the
                // index is checked.
                const std::vector<AppMenu> all = menus();
                if (i < all.size()) fill_menu(menu, all[i].items);
            }});
    });
}
