// Panels that float above a window: beside the element that opens them, until Escape or a press elsewhere.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"

namespace gui {

Shadows floating_shadows();

// The look of everything that floats: popovers, menus, tooltips. A column to fill.
El floating_panel();

// Shown for as long as its owner adds it, as a child of the element that it belongs to:
//
//     const auto open = window.state<bool>("colour-open");
//     El button = row().id("colour").on_click([open] { open.set(!*open); }).add(swatch);
//     if (open) button.add(Popover{.content = picker, .on_close = [open] { open.set(false); }});
//
// Tab stays inside. When it goes, the focus returns to where it was.
struct Popover {
    Fn<El(Window&)> content;
    Fn<void(Window&)> on_close{};
    Fn<void(Window&)> on_press_outside{};  // where that means something else than Escape
    Anchor anchor = Anchor::bottom_left;   // moves or flips to stay inside the window
    double pad = 12;
    Text name{};                // for assistive technology
    std::optional<Point> at{};  // of the window, in place of the element

    El render(Window& window) const;
};

}  // namespace gui
