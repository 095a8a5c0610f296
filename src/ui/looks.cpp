/*
 * Gives widgets their shared rings, edges and shadows, made from the current colors on each call.
 * It also turns an element into one that can be pressed by mouse or keyboard.
 */
#include "ui/looks.h"

#include "gui/kit/theme.h"
#include "ui/colors.h"

using namespace gui;

Look keyboard_ring() {
    const UiColors& c = colors();
    return look().shadow({{c.background, {}, 0, 2}, {c.focus_ring, {}, 0, 4}});
}

Hsla color_edge() { return theme().muted_foreground.alpha(0.35f); }

Shadows raised_shadows() {
    if (colors().is_dark) return {{white.alpha(0.06f), {}, 0, 1}};
    return {{black.alpha(0.06f), {0, 1}, 2}, {black.alpha(0.05f), {}, 0, 1}};
}

Shadows covering_shadows() {
    if (colors().is_dark) return {{black.alpha(0.6f), {0, 20}, 60}, {white.alpha(0.08f), {}, 0, 1}};
    return {{black.alpha(0.18f), {0, 16}, 48}, {black.alpha(0.06f), {}, 0, 1}};
}

El on_press(El element, Press press) {
    // Without a press the element comes back as it was, not even focusable.
    if (!press) return element;
    const auto keep_focus = [](Mouse& mouse) { mouse.prevent_default(); };
    return element.focusable()
        .on_mouse_down(keep_focus)
        .on_mouse_down(MouseButton::right, keep_focus)
        .on_click(press)
        .on_key([press](Key& key, Window& window) {
            if (!key.plain() || (key.key != "enter" && key.key != "space")) return;
            // Stops the key before looking at `repeat`: a held Enter is swallowed again and again,
            // but presses once.
            key.stop();
            Click click;
            click.keyboard = true;
            if (!key.repeat) press(click, window);
        });
}
