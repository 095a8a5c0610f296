// What people press and tick. Records to `add` to an element; all are 28 pixels high and work by keyboard.
#pragma once

#include "gui/element/element.h"
#include "gui/window/window.h"

namespace gui {

enum class ButtonKind : std::uint8_t {
    normal,
    primary,  // what most people came for; in a dialog, Enter presses it
    quiet,    // without a surface until the pointer comes
    danger,
};

struct Button {
    ElementId id;
    Text label{};
    Icon icon{}, trailing_icon{};
    ButtonKind kind = ButtonKind::normal;
    Fn<void(Click&, Window&)> on_click{};
    AnyAction action{};  // sent on a click where there is no `on_click`; the tooltip shows its keys
    Text tooltip{};      // also the name of a button without label
    Text tooltip_detail{};
    bool selected = false, disabled = false;

    El render(Window& window) const;
};

struct CheckBox {
    ElementId id;
    Text label{};
    bool checked = false;
    Fn<void(bool, Window&)> on_change{};
    Text tooltip{};
    bool disabled = false;

    El render(Window& window) const;
};

// For settings that act at once.
struct Switch {
    ElementId id;
    bool on = false;
    Fn<void(bool, Window&)> on_change{};
    Text name{};  // for assistive technology, as its label stands elsewhere
    bool disabled = false;

    El render(Window& window) const;
};

// What `El::tooltip` shows: element.tooltip(Tooltip{.title = tr("Undo"), .action = Undo{}})
struct Tooltip {
    Text title;
    Text detail{};
    AnyAction action{};  // shows its keys

    El render(Window& window) const;
};

// The ring around what the keyboard has reached: element.focus_ring(focus_look())
Look focus_look();

}  // namespace gui
