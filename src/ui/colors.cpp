#include "ui/colors.h"

#include <algorithm>
#include <cmath>

#include "gui/kit/theme.h"
#include "ui/appearance.h"

using gui::hex;
using gui::Hsla;

namespace {

double luminance(Color color) {
    const auto linear = [](double channel) {
        channel = std::clamp(channel, 0.0, 1.0);
        return channel <= 0.03928 ? channel / 12.92 : std::pow((channel + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.r) + 0.7152 * linear(color.g) + 0.0722 * linear(color.b);
}

Color composed(Color top, Color base) {
    const float a = std::clamp(top.a, 0.f, 1.f);
    return {std::lerp(base.r, top.r, a), std::lerp(base.g, top.g, a), std::lerp(base.b, top.b, a), 1};
}

Hsla lighter(Hsla color, float by) {
    color.l = std::clamp(color.l + by, 0.f, 1.f);
    return color;
}

// The same color, light or dark enough for texts on the background.
Hsla readable(Hsla color, Hsla background) {
    const float step = luminance(rgb(background)) > 0.18 ? -0.01f : 0.01f;
    for (int i = 0; i != 100 && contrast_ratio(color, background) < 4.5; ++i) color = lighter(color, step);
    return color;
}

Hsla foreground_on(Hsla accent) {
    const Hsla white = hex("#ffffff"), ink = hex("#111113");
    const double on_white = contrast_ratio(white, accent);
    return on_white >= 4.5 || on_white >= contrast_ratio(ink, accent) ? white : ink;
}

// As see-through as it can be while it still shows on every background.
Hsla focus_ring_of(const UiColors& c) {
    Hsla ring = c.accent_text.alpha(0.55f);
    const auto shows = [&](Hsla background) { return contrast_ratio(ring, background) >= 3; };
    while (ring.a < 1 && !(shows(c.background_alt) && shows(c.background) && shows(c.surface)))
        ring.a = std::min(ring.a + 0.05f, 1.f);
    return ring;
}

UiColors make(bool dark) {
    UiColors c;
    const auto pick = [dark](const char* in_dark, const char* in_light) { return hex(dark ? in_dark : in_light); };
    c.blue = pick("#4b8dff", "#2f7bf6");
    c.background_sunken = pick("#141416", "#ececef");
    c.background_alt = pick("#222225", "#f6f6f7");
    c.background = pick("#1b1b1e", "#fbfbfc");
    c.surface = pick("#2a2a2e", "#ffffff");
    c.background_deep = pick("#111113", "#e4e4e8");
    c.inset = pick("#00000047", "#0000000d");
    c.hover = pick("#ffffff12", "#18181b0f");
    c.pressed = pick("#ffffff1f", "#18181b1c");
    c.border = pick("#2e2e33", "#e4e4e7");
    c.border_strong = pick("#74747c", "#8e8e96");
    c.text = pick("#f4f4f5", "#18181b");
    c.text_muted = pick("#b4b4bc", "#52525b");
    c.text_subtle = pick("#8f8f98", "#6b6b74");
    c.text_faint = pick("#5c5c63", "#a1a1aa");
    c.success = pick("#3ecf7a", "#16803c");
    c.warning = pick("#f0b429", "#a15c00");
    c.danger = pick("#ff6b62", "#c4231b");
    c.info = pick("#6aa5ff", "#2457d6");
    c.success_tint = pick("#3ecf7a24", "#16803c1a");
    c.warning_tint = pick("#f0b42924", "#e08c0024");
    c.info_tint = pick("#6aa5ff24", "#2457d61a");
    c.scrim = pick("#0000007a", "#0000005c");
    c.inverse_surface = pick("#2f2f33", "#1f1f22");
    c.inverse_text = hex("#f4f4f5");
    c.inverse_hover = hex("#ffffff1a");
    c.inverse_pressed = hex("#ffffff2e");
    c.inverse_danger = hex("#ff6b62");
    c.inverse_strong = hex("#ffffff");
    c.overlay_light = pick("#ffffff21", "#ffffff");
    c.white = hex("#ffffff");
    c.shadow_ring = hex("#0000002e");
    c.shadow = hex("#00000040");
    c.control = pick("#3a3a3f", "#ffffff");
    c.control_alt = pick("#2c2c30", "#e6e6ea");
    c.shadow_soft = pick("#00000040", "#0000000d");
    c.is_dark = dark;

    const gui::Theme& theme = program_theme(dark);
    c.accent = theme.primary;
    c.accent_hover = theme.primary_hover;
    c.accent_active = theme.primary_active;
    c.accent_foreground = foreground_on(c.accent);
    c.accent_text = readable(readable(c.accent, c.background), c.surface);
    c.accent_tint = c.accent.alpha(dark ? 0.24f : 0.12f);
    c.focus_ring = focus_ring_of(c);
    return c;
}

}  // namespace

const UiColors& UiColors::for_mode(bool dark) {
    static const UiColors dark_palette = make(true), light_palette = make(false);
    return dark ? dark_palette : light_palette;
}

const UiColors& colors() { return UiColors::for_mode(gui::theme().dark); }

double contrast_ratio(Hsla color, Hsla background) {
    const double a = luminance(composed(rgb(color), rgb(background))), b = luminance(rgb(background));
    return (std::max(a, b) + 0.05) / (std::min(a, b) + 0.05);
}
