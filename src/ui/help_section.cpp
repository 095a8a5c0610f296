/*
 * Draws a section's title, its body while the title has the focus, and then its children in order.
 */
#include "ui/help_section.h"

#include "gui/kit/theme.h"
#include "gui/window/window.h"
#include "ui/colors.h"
#include "ui/looks.h"
#include "ui/tip.h"
#include "ui/type_scale.h"

using namespace gui;

El HelpSection::render(Window& window) const {
    const Focus focus = window.focus_handle(id);
    // The header takes this same handle, so the comparison below follows its focus. Its mouse
    // handler prevents the default, or a click would focus the title and unfold the body as Tab
    // does.
    const El header =
        text_in(type::small_bold, title)
            .id(id)
            .radius(4)
            .color(theme().foreground)
            .role(Role::heading, title, body)
            .focusable(focus)
            .focus_ring(keyboard_ring())
            .tooltip(Tip{.title = title, .description = body})
            .on_mouse_down([](Mouse& mouse) { mouse.prevent_default(); });
    El section = col().min_w(0).pad({12, 16, 12, 16}).gap(8).border({.bottom = 1}, theme().border).add(header);
    if (window.focused() == focus) section.add(text_in(type::small, body).color(colors().text_muted));
    return section.each(children, [](El child) { return child; });
}
