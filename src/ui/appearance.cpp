#include "ui/appearance.h"

#include "gui/window/app.h"

using gui::hex;
using gui::Theme;

namespace {

ColorScheme chosen = ColorScheme::system;

Theme make_light() {
    Theme t;
    t.background = hex("#ffffff");
    t.foreground = hex("#18181b");
    t.muted = t.secondary = hex("#f4f4f5");
    t.muted_foreground = hex("#71717a");
    t.accent = hex("#f4f4f5");
    t.accent_foreground = t.secondary_foreground = hex("#18181b");
    t.border = t.input_border = hex("#e4e4e7");
    t.popover = hex("#ffffff");
    t.popover_foreground = hex("#18181b");
    t.overlay = hex("#0000005c");
    t.primary = hex("#d70a0f");
    t.primary_hover = hex("#c2090d");
    t.primary_active = hex("#ad080c");
    t.primary_foreground = hex("#ffffff");
    t.secondary_hover = hex("#ececee");
    t.secondary_active = hex("#e4e4e7");
    t.danger = hex("#dc2626");
    t.danger_hover = hex("#c81e1e");
    t.danger_active = hex("#b01818");
    t.danger_foreground = hex("#ffffff");
    t.ring = hex("#d70a0f80");
    t.caret = t.primary;
    t.selection = hex("#d70a0f29");
    t.window_edge = hex("#d4d4d8");
    t.title_bar = t.sidebar = hex("#f4f4f5");
    t.title_bar_border = t.sidebar_border = hex("#d9d9dc");
    t.sidebar_accent = hex("#e4e4e7");
    return t;
}

Theme make_dark() {
    Theme t;
    t.dark = true;
    t.background = hex("#1e1e20");
    t.foreground = hex("#fafafa");
    t.muted = t.accent = t.secondary = hex("#323235");
    t.muted_foreground = hex("#a1a1aa");
    t.accent_foreground = t.secondary_foreground = hex("#fafafa");
    t.border = t.input_border = hex("#3a3a3d");
    t.popover = hex("#28282b");
    t.popover_foreground = hex("#fafafa");
    t.overlay = hex("#0000007a");
    t.primary = hex("#cf3236");
    t.primary_hover = hex("#d93a3e");
    t.primary_active = hex("#c42d31");
    t.primary_foreground = hex("#ffffff");
    t.secondary_hover = hex("#3a3a3e");
    t.secondary_active = hex("#424246");
    t.danger = hex("#e5484d");
    t.danger_hover = hex("#ec5d61");
    t.danger_active = hex("#d13b40");
    t.danger_foreground = hex("#ffffff");
    t.ring = hex("#e0474b99");
    t.caret = t.primary;
    t.selection = hex("#cf32364d");
    t.window_edge = hex("#4a4a4e");
    t.title_bar = t.sidebar = hex("#2a2a2d");
    t.title_bar_border = t.sidebar_border = hex("#0e0e0f");
    t.sidebar_accent = hex("#3a3a3e");
    return t;
}

bool wants_dark() { return chosen == ColorScheme::dark || (chosen == ColorScheme::system && gui::system_is_dark()); }

}  // namespace

const Theme& program_theme(bool dark) {
    static const Theme dark_theme = make_dark(), light_theme = make_light();
    return dark ? dark_theme : light_theme;
}

void set_appearance(ColorScheme appearance) {
    chosen = appearance;
    gui::set_themes(program_theme(false), program_theme(true));
    gui::use_dark_theme(wants_dark());
}
ColorScheme appearance() { return chosen; }

void follow_system_appearance() { gui::use_dark_theme(wants_dark()); }

gui::Hsla backdrop_color() {
    return gui::theme().dark ? gui::Hsla{0.6666667f, 0.04347826f, 0.09019608f, 1}
                             : gui::Hsla{0.6666667f, 0.05660379f, 0.8960785f, 1};
}
