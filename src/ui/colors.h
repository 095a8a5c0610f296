// The palette of the program's own widgets, light and dark.
#pragma once

#include "gui/core/style.h"

struct UiColors {
    gui::Hsla accent, accent_hover, accent_active;
    gui::Hsla accent_foreground;  // on the accent color
    gui::Hsla accent_text;        // the accent color, readable on the backgrounds
    gui::Hsla accent_tint, focus_ring;
    gui::Hsla blue;
    gui::Hsla background_sunken, background_alt, background, surface, background_deep;
    gui::Hsla inset, hover, pressed;
    gui::Hsla border, border_strong;
    gui::Hsla text, text_muted, text_subtle, text_faint;
    gui::Hsla success, warning, danger, info;
    gui::Hsla success_tint, warning_tint, info_tint;
    gui::Hsla scrim;  // dims what lies behind
    // Dark in both palettes.
    gui::Hsla inverse_surface, inverse_text, inverse_hover, inverse_pressed, inverse_danger, inverse_strong;
    gui::Hsla overlay_light, white;
    gui::Hsla shadow_ring, shadow;
    gui::Hsla control, control_alt;
    gui::Hsla shadow_soft;
    bool is_dark = false;

    static const UiColors& for_mode(bool dark);
};

const UiColors& colors();  // of the theme in force

// How well a color stands out from a background: 1 to 21. Texts want 4.5.
double contrast_ratio(gui::Hsla color, gui::Hsla background);
