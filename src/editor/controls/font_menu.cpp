#include "editor/controls/font_menu.h"

#include "text/fonts.h"

gui::MenuButton font_menu(gui::ElementId id, const std::string& family, gui::Fn<void(const std::string&)> choose) {
    const auto fill_menu = [family, choose = std::move(choose)](gui::Menu& menu) {
        menu.max_height = 420;
        for (const std::string& each : font_family_names())
            menu.item(each, [choose, each](gui::Window&) { choose(each); }).checked(each == family).in_family(each);
    };
    const Text label = has_font_family(family) ? family : fill(tr("{name} (missing)", "font"), {{"name", family}});
    return {.id = std::move(id), .label = label, .trailing_icon = {"chevrons-up-down"}, .menu = fill_menu};
}
