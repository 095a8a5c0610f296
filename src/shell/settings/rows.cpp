#include "shell/settings/rows.h"

#include "gui/kit/theme.h"
#include "ui/type_scale.h"

using namespace gui;

El settings_row(const Text& title, const Text& detail, El control) {
    El words = col().grow().shrink(1).basis(0).min_w(180).gap(2).add(
        text_in(type::body_medium, title).color(theme().foreground));
    if (!detail.empty()) words.add(text_in(type::small, detail).color(theme().muted_foreground));
    return row().wrap().items(Center).pad_x(16).pad_y(12).gap(20, 8).add(
        words, row().shrink(0).min_w(0).max_w(full).add(control));
}

El settings_group(const std::vector<El>& rows) {
    El group = col().bg(theme().background).border(1, theme().border).radius(12);
    bool first = true;
    for (const El& row : rows) {
        if (!row) continue;
        El wrapper = col().add(row);
        if (!std::exchange(first, false)) wrapper.border({.top = 1}, theme().border);
        group.add(wrapper);
    }
    return group;
}

El setting(const Text& title, const Text& detail, const char* id, bool Preferences::*value) {
    const auto change = [value](bool on) { change_preferences([&](Preferences& p) { p.*value = on; }); };
    return settings_row(
        title, detail, row().add(Switch{.id = id, .on = preferences().*value, .on_change = change, .name = title}));
}
