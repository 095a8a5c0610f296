#include "gui/kit/menu.h"

#include "gui/kit/open_menu.h"
#include "gui/window/window_parts.h"

namespace gui {

Menu::Item& Menu::item(Text label, Fn<void(Window&)> run) {
    return items.emplace_back(Item{.label = std::move(label), .run = std::move(run)});
}
Menu::Item& Menu::item(Text label, AnyAction action) {
    const bool is_disabled = !is_allowed(action);
    return items.emplace_back(Item{.label = std::move(label), .action = std::move(action), .is_disabled = is_disabled});
}
Menu::Item& Menu::submenu(Text label, Fill fill) {
    return items.emplace_back(Item{.label = std::move(label), .submenu = std::move(fill)});
}
void Menu::heading(Text label) { items.push_back({.kind = Item::Kind::heading, .label = std::move(label)}); }
void Menu::separator() {
    if (!items.empty() && items.back().kind != Item::Kind::separator) items.push_back({.kind = Item::Kind::separator});
}

El MenuButton::render(Window& window) const {
    const auto open = window.state<Entity<OpenMenu>>(id);
    const auto width = window.state<double>(id);
    if (*open && (*open)->closed()) open.quietly() = nullptr;
    El button =
        Button{.id = id,
               .label = label,
               .icon = icon,
               .trailing_icon = label.empty() ? Icon() : trailing_icon,
               .kind = kind,
               .tooltip = *open ? Text() : tooltip,
               .selected = selected || *open,
               .disabled = disabled}
            .render(window)
            .role(Role::button, label.empty() ? tooltip : Text());
    if (disabled) return button;
    const auto show = [open, width, menu = menu](Window& window, bool by_pointer) {
        open.set(make<OpenMenu>(window, menu, OpenMenu::Place{.min_width = *width, .by_pointer = by_pointer}));
    };
    // Opens at the press, and leaves the focus to where the person was working.
    return button
        .on_mouse_down([show](Mouse& mouse, Window& window) {
            mouse.prevent_default();
            show(window, true);
        })
        .on_click([show](Click& click, Window& window) {
            if (click.keyboard) show(window, false);
        })
        .on_key([show](Key& key, Window& window) {
            if (key.key != "down" || !key.plain()) return;
            key.stop();
            show(window, false);
        })
        .add(canvas([width](Rect at) { width.quietly() = at.width(); }).cover(), *open);
}

namespace {

struct ContextMenu {
    Entity<OpenMenu> menu;
    ElementId id;
    bool shown = false;  // in the window's layers
};

El context_layer(Window& window) {
    ContextMenu& context = window.own<ContextMenu>();
    if (context.menu && context.menu->closed()) context.menu = nullptr;
    constexpr int above_dialogs = 10'000;
    return context.menu ? row().late(above_dialogs).id(context.id).add(context.menu) : El();
}

}  // namespace

void open_context_menu(Window& window, Point at, Menu::Fill fill, ElementId id) {
    ContextMenu& context = window.own<ContextMenu>();
    if (!std::exchange(context.shown, true)) window.add_layer(context_layer);
    context.id = std::move(id);
    context.menu = make<OpenMenu>(window, fill, OpenMenu::Place{.at = at});
    window.refresh();
}

El with_context_menu(El element, Menu::Fill fill) {
    const ElementId id("context-menu-" + std::string(element.element->id));
    const auto open = [fill = std::move(fill), id](Point at, Window& window) {
        // After this press has moved the focus, because the menu's actions start there.
        defer([=, &window] { open_context_menu(window, at, fill, id); });
    };
    return element
        .on_mouse_down(MouseButton::right,
                       [open](Mouse& mouse, Window& window) {
                           mouse.stop();
                           open(mouse.at, window);
                       })
        .on_key([open](Key& key, Window& window) {
            if (key.key != "menu" && !(key.key == "f10" && key.shift)) return;
            key.stop();
            const Element* focused = window.parts().frame.find_focus(window.focused());
            if (focused) open(rect(focused->shown).center(), window);
        });
}

}  // namespace gui
