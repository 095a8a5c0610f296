#include "editor/controls/font_menu.h"

#include "text/fonts.h"

gui::MenuButton font_menu(gui::ElementId id, const std::string& family, gui::Fn<void(const std::string&)> choose) {
    const auto fill_menu = [family, choose = std::move(choose)](gui::Menu& menu) {
        constexpr std::size_t most = 400;
        menu.max_height = 420;
        std::vector<std::string> families = font_family_names();
        families.resize(std::min(families.size(), most));
        for (const std::string& each : families)
            menu.item(each, [choose, each](gui::Window&) { choose(each); }).checked(each == family).in_family(each);
    };
    const Text label = has_font_family(family) ? family : fill(tr("{name} (missing)", "font"), {{"name", family}});
    return {.id = std::move(id), .label = label, .trailing_icon = {"chevrons-up-down"}, .menu = fill_menu};
}
