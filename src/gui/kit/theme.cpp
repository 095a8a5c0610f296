/*
 * Keeps both themes and the choice between them in one static object, made at first use, and
 * refreshes the windows after a change.
 */
#include "gui/kit/theme.h"

#include "gui/window/app.h"

namespace gui {

namespace {

struct Themes {
    Theme light, dark;
    bool use_dark = false;
};
Themes& themes() {
    static Themes themes;
    return themes;
}

}  // namespace

const Theme& theme() { return themes().use_dark ? themes().dark : themes().light; }

void set_themes(const Theme& light, const Theme& dark) {
    themes().light = light;
    themes().dark = dark;
    refresh_windows();
}

void use_dark_theme(bool dark) {
    // The same choice again refreshes nothing.
    if (themes().use_dark == dark) return;
    themes().use_dark = dark;
    refresh_windows();
}

}  // namespace gui
