#include "editor/menus.h"

#include <algorithm>

#include "base/version.h"
#include "editor/actions.h"
#include "editor/files/recent.h"
#include "editor/preferences.h"

using gui::MenuItem;

namespace {

using Items = std::vector<MenuItem>;

Items& items_of(std::vector<gui::AppMenu>& menus, const MenuPlace& place) {
    const auto same = [](Tr name) { return [name](const auto& other) { return other.english() == name.english; }; };
    auto menu = std::ranges::find_if(menus, same(place.names[0]), &gui::AppMenu::name);
    if (menu == menus.end()) menu = menus.insert(menu, {place.names[0], {}});
    Items* items = &menu->items;
    for (const Tr name : std::span(place.names).subspan(1)) {
        if (!*name.english) break;
        auto submenu = std::ranges::find_if(*items, same(name), &MenuItem::label);
        if (submenu == items->end()) submenu = items->insert(submenu, {.kind = MenuItem::Kind::submenu, .label = name});
        items = &submenu->items;
    }
    return *items;
}

MenuItem item(const Action& row, Text label, bool checked = false, std::size_t number = 0) {
    const EditorAction action{&row, number};
    return {.label = std::move(label), .action = action, .checked = checked, .disabled = !gui::is_allowed(action)};
}

void add_recent_files(Items& items, const Action& row, const RecentFiles& recent) {
    for (std::size_t i = 0; i < recent.size(); ++i) {
        const std::filesystem::path name = recent[i].filename();
        items.push_back(item(row, (name.empty() || name == ".." ? recent[i] : name).string(), false, i));
    }
}

void add_appearances(Items& items, const Action& row) {
    const auto chosen = static_cast<std::size_t>(preferences().appearance);
    for (std::size_t i = 0; const Tr name : {tr("System"), tr("Light"), tr("Dark")}) {
        items.push_back(item(row, name, i == chosen, i));
        ++i;
    }
}

// AI Connect is offered only where it can be switched on. Other commands keep their place, disabled.
bool is_offered(const Action& place) {
    if (std::string_view(place.menu.names[1].english) == "AI Connect") return gui::is_allowed(EditorAction{&place});
    return *place.menu.names[0].english;
}

}  // namespace

std::vector<gui::AppMenu> app_menus() {
    std::vector<gui::AppMenu> menus;
    for (const Action& place : all_actions()) {
        if (!is_offered(place)) continue;
        Items& items = items_of(menus, place.menu);
        const std::string_view name = place.name;
        if (name.empty()) {
            if (!items.empty()) items.push_back({.kind = MenuItem::Kind::separator});
            continue;
        }
        const Action& row = action_named(name);
        if (name == "vector::OpenRecent")
            add_recent_files(items, row, recent_files());
        else if (name == "shell::SetAppearance")
            add_appearances(items, row);
        else
            items.push_back(item(row,
                                 std::string_view(row.label.english).find('{') == std::string_view::npos
                                     ? Text(row.label)
                                     : Text(fill(row.label, {{"app", app_name}})),
                                 row.flips && preferences().*row.flips));
    }
    for (gui::AppMenu& menu : menus)
        if (menu.items.back().kind == MenuItem::Kind::separator) menu.items.pop_back();
    return menus;
}

void use_menus() {
    const auto update = [] { gui::set_menus(app_menus()); };
    update();
    gui::observe_global<Preferences>(update).detach();
    on_recent_files(update).detach();
}
