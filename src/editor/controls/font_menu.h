// The button that shows a font family and offers all others. It says so where the family is missing, as another stands
// in for it.
#pragma once

#include "gui/kit/menu.h"

gui::MenuButton font_menu(gui::ElementId id, const std::string& family, gui::Fn<void(const std::string&)> choose);
