// Menus: below a button, at the pointer, or both. They are filled each time they open.
//
//     void fill(Menu& menu) {
//         menu.item(tr("Undo"), Undo{});
//         menu.separator();
//         menu.item("Red", bind(&Panel::set_color, red)).checked(color == red);
//     }
//
// Actions start from the element that had the focus when the menu opened. Arrow keys move, letters find an item, Enter
// and Space choose, Escape closes.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "gui/element/element.h"
#include "gui/kit/controls.h"
#include "gui/window/window.h"

namespace gui {

class Menu {
public:
    using Fill = Fn<void(Menu&, Window&)>;

    struct Item {
        enum class Kind : std::uint8_t { item, heading, separator } kind = Kind::item;
        Text label{};
        Fn<void(Window&)> run{};
        AnyAction action{};
        Fill submenu{};
        Icon symbol{};
        std::string family{};  // of fonts: the label is a sample of it
        double sample_width = 0;
        Fn<El()> draw_sample{};
        bool is_checked = false, is_disabled = false;

        Item& checked(bool on = true) { return is_checked = on, *this; }
        Item& disabled(bool on = true) { return is_disabled = on, *this; }
        Item& icon(std::string name) { return symbol = {std::move(name)}, *this; }
        Item& in_family(std::string name) { return family = std::move(name), *this; }
        // At the right, made while it is in sight.
        Item& sample(double width, Fn<El()> draw) { return sample_width = width, draw_sample = std::move(draw), *this; }
    };

    // What they give is for chaining, before the next item comes.
    Item& item(Text label, Fn<void(Window&)> run);
    Item& item(Text label, AnyAction action);  // shows its keys
    Item& submenu(Text label, Fill fill);
    void heading(Text label);
    void separator();  // left out at the start and after another one

    std::vector<Item> items;
    double max_height = 0;  // scrolls beyond; 0: as high as the window allows
};

// A button that opens a menu. Its items are found by the English of their labels: "unit/mm".
struct MenuButton {
    ElementId id;
    Text label{};
    Icon icon{}, trailing_icon{"chevron-down"};  // the latter only beside a label
    ButtonKind kind = ButtonKind::normal;
    Menu::Fill menu;
    Text tooltip{};
    bool selected = false, disabled = false;

    El render(Window& window) const;
};

// Shows the current one of several choices and opens a menu of all. Empty where the value is none of them. Hundreds of
// choices are better left to a MenuButton, which asks for them when it opens.
template <class T>
struct DropDown {
    ElementId id;
    std::vector<std::pair<Text, T>> choices;
    T value{};
    Fn<void(T, Window&)> on_change{};
    Text tooltip{};
    bool disabled = false;

    El render(Window& window) const {
        MenuButton button{.id = id, .trailing_icon = {"chevrons-up-down"}, .tooltip = tooltip, .disabled = disabled};
        for (const auto& [label, choice] : choices)
            if (choice == value) button.label = label;
        button.menu = [*this](Menu& menu) {
            for (const auto& [label, choice] : choices)
                menu.item(label,
                          [choice, change = on_change](Window& window) {
                              if (change) change(choice, window);
                          })
                    .checked(choice == value);
        };
        return button.render(window).role(Role::drop_down, tooltip);
    }
};

// Opens by the right button on the element, and by the menu key or Shift+F10 while the focus is inside. The menu's id
// is "context-menu-" with the element's.
El with_context_menu(El element, Menu::Fill fill);
void open_context_menu(Window& window, Point at, Menu::Fill fill, ElementId id = "context-menu");

}  // namespace gui
