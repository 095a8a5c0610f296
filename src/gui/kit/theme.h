// The colors that the kit's controls share. A program brings a light and a dark theme; one of them is in force.
#pragma once

#include "gui/core/style.h"

namespace gui {

struct Theme {
    bool dark = false;

    Hsla background, foreground;
    Hsla muted, muted_foreground;    // quiet surfaces, quiet texts
    Hsla accent, accent_foreground;  // what the pointer is over or the keyboard has chosen
    Hsla border, input_border;
    Hsla popover, popover_foreground;  // menus and everything that floats
    Hsla overlay;                      // dims what lies behind a dialog

    Hsla primary, primary_hover, primary_active, primary_foreground;
    Hsla secondary, secondary_hover, secondary_active, secondary_foreground;
    Hsla danger, danger_hover, danger_active, danger_foreground;

    Hsla ring, caret, selection;  // focus, and texts being edited
    Hsla window_edge, title_bar, title_bar_border;
    Hsla sidebar, sidebar_border, sidebar_accent;
};

const Theme& theme();
void set_themes(const Theme& light, const Theme& dark);
void use_dark_theme(bool dark);  // all windows draw anew

}  // namespace gui
