#include "shell/settings/window.h"

#include <algorithm>

#include "editor/actions.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "shell/settings/pages.h"
#include "ui/appearance.h"
#include "ui/looks.h"
#include "ui/title_bar.h"
#include "ui/toast.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

struct Settings final : View {
    explicit Settings(Weak<Editor> editor) : editor(editor) {}
    El render(Window& window) override;
    El page_button(const SettingsPage& page, bool compact);
    void show(const SettingsPage& page);
    void act(const EditorAction& action, Window& window);

    Weak<Editor> editor;
    Window* window = nullptr;
    const SettingsPage* shown = &settings_pages().front();
    State<double> scrolled;
    Focus focus = new_focus();
};

void Settings::show(const SettingsPage& page) {
    shown = &page;
    scrolled.set(0);
    notify();
}

// What belongs to this window happens here, all else in the editor's.
void Settings::act(const EditorAction& action, Window& window) {
    const std::string_view name = action.row->name;
    if (name == "shell::CloseDocument") return window.close();
    const auto alive = editor.lock();
    if (!alive) return;
    run_action(*alive, action);
    if (name == "vector::ShowStart") alive->window->activate();  // it shows there
}

El Settings::page_button(const SettingsPage& page, bool compact) {
    const Theme& t = theme();
    const bool is_shown = &page == shown;
    El button =
        on_press(row().id("settings-" + std::string(page.id)), [this, &page] { show(page); })
            .h(32)
            .shrink(0)
            .items(Center)
            .justify(compact ? Center : Start)
            .pad_x(compact ? 0 : 10)
            .gap(10)
            .radius(6)
            .cursor(Cursor::hand)
            .focus_ring(keyboard_ring())
            .role(Role::tab, page.title)
            .checked(is_shown)
            .add(icon(page.icon));
    if (is_shown)
        button.bg(t.sidebar_accent);
    else
        button.hover(look().bg(t.foreground.alpha(0.05f)));
    if (compact) return button.tooltip(Tooltip{page.title});
    return button.add(text_in(is_shown ? type::body_medium : type::body, page.title).min_w(0).ellipsis());
}

El Settings::render(Window& window) {
    const Theme& t = theme();
    const bool compact = window.size().width < 640;
    window.title(tr("Settings"));

    El sidebar =
        col()
            .w(compact ? 52 : 200)
            .h(full)
            .shrink(0)
            .pad_x(compact ? 8 : 10)
            .pad_y(10)
            .gap(2)
            .bg(t.sidebar)
            .border({.right = 1}, t.sidebar_border)
            .role(Role::tab_list, tr("Settings"));
    for (const SettingsPage& page : settings_pages())
        if (!page.is_offered || page.is_offered()) sidebar.add(page_button(page, compact));

    const El title = text_in(type::heading, shown->title).role(Role::heading, shown->title);
    const El page = col().w(full).max_w(640).pad_x(compact ? 16 : 32).pad_y(24).gap(16).add(title, shown->render());
    return col()
        .size(full)
        .bg(t.background)
        .color(t.foreground)
        .key_context("settings")
        .focusable(focus, false)
        .on<EditorAction>(bind(&Settings::act))
        .on_key([](Key& key, Window& window) {
            if (key.key == "escape" && key.plain()) window.close();
        })
        .add(TitleBar{.title = text_in(type::body_medium, tr("Settings"))},
             row().fill().min_h(0).add(
                 sidebar, col().id("settings-body").fill().h(full).items(Center).scroll_y(scrolled).add(page)),
             toast_view(window));
}

}  // namespace

void open_settings(Editor& editor, std::string_view page) {
    Weak<Settings>* last = global<Weak<Settings>>();
    Entity<Settings> settings = last ? last->lock() : nullptr;
    if (!settings) {
        settings = make<Settings>(Weak<Editor>(editor));
        set_global(Weak<Settings>(settings));
        settings->window =
            &open_window({.title = std::string(tr("Settings")), .size = {760, 540}, .min_size = {480, 400}}, settings);
        settings->window->on_appearance(follow_system_appearance).detach();
    }
    const auto wanted = std::ranges::find(settings_pages(), page, &SettingsPage::id);
    if (wanted != settings_pages().end()) settings->show(*wanted);
    settings->window->activate();
}
