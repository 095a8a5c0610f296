// The application's menus, made from the table of actions.
#pragma once

#include "gui/core/app.h"

std::vector<gui::AppMenu> app_menus();
void use_menus();  // once, at the start; they follow the preferences and the recent files
