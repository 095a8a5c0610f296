// The button that shows a font family and offers all others. Where the wanted one is missing, it shows the one that
// stands in for it, as the letters do.
#pragma once

#include "gui/kit/menu.h"

gui::MenuButton font_menu(gui::ElementId id, const std::string& wanted, gui::Fn<void(const std::string&)> choose);
