// The pages of the settings window, in their order: a page is a row of the table and a function that gives its groups.
#pragma once

#include <span>

#include "base/texts.h"
#include "gui/element/element.h"

struct SettingsPage {
    const char *id, *icon;
    Tr title;
    gui::El (*render)();
    bool (*is_offered)() = nullptr;  // none: always
};
std::span<const SettingsPage> settings_pages();

gui::El ai_connect_page();
gui::El about_page();
gui::El models_page();
gui::El acknowledgements();  // to whoever made the models; empty without any

// Also for the welcome.
gui::El language_control(const char* id);
gui::El appearance_control(const char* id, bool with_icons);
