// Short notices at the bottom of the window. A new one takes the place of the last.
#pragma once

#include "base/texts.h"
#include "gui/element/element.h"
#include "ui/looks.h"

struct Toast {
    struct Action {
        Text label;
        gui::Fn<void(gui::Window&)> run;
    };

    Text message;
    std::optional<Action> action{};
    bool sticky = false;         // stays until it is closed; else for 8 seconds
    bool joins = false;          // stands beside another one that joins: several files may fail at once
    gui::Icon symbol = {};       // of good news, in place of a warning's
    gui::Fn<bool()> holds = {};  // it goes as soon as this is false
};

void show_toast(Toast toast);
void dismiss_toast();
int sticky_toasts();  // how many there have been: whoever waits sees that people have something to read

// For the top of a window's view; nothing while there is no notice.
gui::El toast_view(gui::Window& window);
