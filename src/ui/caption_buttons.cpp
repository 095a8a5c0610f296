#include "ui/caption_buttons.h"

#include "base/texts.h"
#include "gui/kit/theme.h"
#include "gui/window/window.h"

using namespace gui;

namespace {

struct CaptionButton {
    ElementId id;
    Text name;
    Icon icon;
    Area area;
    Look hover, pressed;

    El render(Window&) const {
        return row()
            .id(id)
            .size(46, full)
            .center()
            .area(area)
            .role(Role::button, name)
            .hover(hover)
            .pressed(pressed)
            .add(gui::icon(icon.name, 10));
    }
};

}  // namespace

El CaptionButtons::render(Window& window) const {
    const Hsla tint = theme().dark ? white : black;
    const Look hover = look().bg(tint.alpha(theme().dark ? 0.07f : 0.06f)), pressed = look().bg(tint.alpha(0.04f));
    const Look close_hover = look().bg(hex("#c42b1c")).color(white),
               close_pressed = look().bg(hex("#c83c31")).color(white);
    const bool maximized = window.maximized();
    return row()
        .id("caption-buttons")
        .h(full)
        .shrink(0)
        .color(theme().foreground.alpha(window.active() ? 1 : 0.45f))
        .add(CaptionButton{"minimize", tr("Minimize"), {"caption-minimize"}, Area::minimize, hover, pressed},
             CaptionButton{
                 "maximize",
                 maximized ? tr("Restore") : tr("Maximize"),
                 {maximized ? "caption-restore" : "caption-maximize"},
                 Area::maximize,
                 hover,
                 pressed},
             CaptionButton{"close", tr("Close"), {"caption-close"}, Area::close, close_hover, close_pressed});
}
