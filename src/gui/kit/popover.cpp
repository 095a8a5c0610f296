/*
 * Draws panels that float above the window and ties them to the focus and the presses around them.
 * The first render asks for the focus, and each painting notes the panel's bounds, by which a
 * later press is judged to be outside. Escape or such a press only calls the owner, who must then
 * stop adding the popover. Bounds, focus and the first-time flag live in the window, as they must
 * outlast one render.
 */
#include "gui/kit/popover.h"

#include "gui/kit/theme.h"
#include "gui/window/window_parts.h"

namespace gui {

// The second shadow has no offset or blur and a spread of 1, so it makes a thin outline. It is
// light in a dark theme, where a dark one would hardly show.
Shadows floating_shadows() {
    if (theme().dark) return {{black.alpha(0.5f), {0, 6}, 20}, {white.alpha(0.08f), {}, 0, 1}};
    return {{black.alpha(0.1f), {0, 4}, 16}, {black.alpha(0.06f), {}, 0, 1}};
}

El floating_panel() {
    const Theme& t = theme();
    return col().bg(t.popover).color(t.popover_foreground).radius(8).shadow(floating_shadows());
}

namespace {

// What lies behind feels a press of the right button too: there it opens the next menu.
void press_again(Mouse mouse, Focus popover, Window& window) {
    // Put off until the owner has had its say, and the frame is updated before the press is sent
    // again. If the popover is still there the press is dropped, as it would only come back here.
    defer([mouse, popover, &window]() mutable {
        Window::Parts& parts = window.parts();
        parts.update();
        mouse.stopped = mouse.prevented = false;
        if (!parts.frame.find_focus(popover)) parts.mouse(mouse);
    });
}

}  // namespace

El Popover::render(Window& window) const {
    const Focus focus = window.focus_handle("popover");
    const auto bounds = window.state<Rect>("popover");
    const auto was_open = window.state<bool>("popover");
    if (!was_open) {
        // Set at the first render, so that later ones leave the focus alone. The focus is moved
        // later, and not at all if something inside has it by then.
        was_open.quietly() = true;
        defer([focus, &window] {
            if (!window.focus_inside(focus)) window.focus(focus);
        });
    }
    const auto close = [on_close = on_close](Window& window) {
        if (on_close) on_close(window);
    };
    // A modal layer feels presses everywhere.
    const auto press = [bounds, close, focus, leave = on_press_outside](Mouse& mouse, Window& window) {
        if (contains(*bounds, mouse.at)) return;
        mouse.stop();
        mouse.prevent_default();
        leave ? leave(window) : close(window);
        if (mouse.button == MouseButton::right) press_again(mouse, focus, window);
    };
    El panel =
        floating_panel()
            .id("popover")
            .pad(pad)
            .anchor(anchor)
            .modal()
            .occlude()
            .focusable(false)
            .role(name.empty() ? Role::none : Role::dialog, name)
            .on_mouse_down(press)
            .on_mouse_down(MouseButton::right, press)
            .on_mouse_down(MouseButton::middle, press)
            .on_key([close](Key& key, Window& window) {
                if (key.key != "escape") return;
                key.stop();
                close(window);
            })
            .add(canvas([bounds](Rect at) { bounds.quietly() = at; }).cover(), content(window));
    if (at) panel.anchor(*at);
    return panel;
}

}  // namespace gui
