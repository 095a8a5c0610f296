#include "editor/controls/font_menu.h"

#include "document/text/text_layout.h"
#include "text/fonts.h"

gui::MenuButton font_menu(gui::ElementId id, const std::string& wanted, gui::Fn<void(const std::string&)> choose) {
    const Font drawn = text_layout_context().font_for({wanted});
    const std::string family = drawn ? drawn->family : wanted;
    const auto fill = [family, choose = std::move(choose)](gui::Menu& menu) {
        constexpr std::size_t most = 400;
        menu.max_height = 420;
        std::vector<std::string> families = font_family_names();
        families.resize(std::min(families.size(), most));
        for (const std::string& each : families)
            menu.item(each, [choose, each](gui::Window&) { choose(each); }).checked(each == family);
    };
    return {.id = std::move(id), .label = family, .trailing_icon = {"chevrons-up-down"}, .menu = fill};
}
