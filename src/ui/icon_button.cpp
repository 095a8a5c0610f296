/*
 * Draws an icon as a button and sends its press to `on_click` or, without one, dispatches
 * `action`. A flag kept under `id` takes the tip away from a press until the pointer leaves. A
 * disabled button is returned early, before cursor, hover look and press are added.
 */
#include "ui/icon_button.h"

#include "gui/kit/theme.h"
#include "gui/window/window.h"
#include "ui/looks.h"

using namespace gui;

El IconButton::render(Window& window) const {
    // Permission matters only where the press would send the action; with an `on_click` it isn't
    // asked.
    const bool disabled = this->disabled || (!on_click && !is_allowed(action));
    const Hsla strong = theme().foreground, soft = theme().muted_foreground;
    // Somebody who has just pressed the button knows what it does.
    const auto pressed = window.state<bool>(id);
    El button =
        row()
            .id(id)
            .size(28)
            .shrink(0)
            .center()
            .radius(6)
            .color(disabled   ? soft.alpha(0.45f)
                   : selected ? strong
                              : soft)
            .role(Role::button, tip.title, tip.description)
            .on_mouse_down([pressed](Mouse& mouse) {
                mouse.prevent_default();  // also while disabled
                pressed.set(true);
            })
            .on_hover([pressed](bool inside) {
                if (!inside) pressed.set(false);
            })
            .add(icon);
    if (selected) button.bg(strong.alpha(0.12f));
    if (checked) button.checked(*checked);
    if (!pressed && !tip.title.empty()) {
        Tip shown = tip;
        if (!shown.action) shown.action = action;
        button.tooltip(std::move(shown));
    }
    // It may have been pressed until there was nothing left to do. The next press must not meet another one.
    const Focus own = focus ? focus : window.focus_handle(id);
    // Stays focusable only while it holds the focus. Once that has moved on, the next render
    // leaves it out.
    if (disabled) return window.focused() == own ? button.focusable(own).focus_ring(keyboard_ring()) : button;

    button.cursor(Cursor::hand)
        .focus_ring(keyboard_ring())
        .hover(look().bg(strong.alpha(0.07f)))
        .pressed(look().bg(strong.alpha(0.12f)));
    if (on_click || !action)
        on_press(button, on_click);
    else
        on_press(button, [action = action](Window& window) { window.dispatch(action); });
    // `on_press` has made it focusable already; a handle from outside is set after that.
    return focus ? button.focusable(focus) : button;
}
