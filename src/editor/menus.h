// The application's menus: which commands stand where.
#pragma once

#include <initializer_list>

#include "gui/core/entity.h"

struct Editor;
namespace gui {
class Menu;
}

void use_menus(const gui::Entity<Editor>& editor);  // once, at the start

// Commands in a menu of the window itself.
void add_commands(gui::Menu& menu, std::initializer_list<const char*> names);
