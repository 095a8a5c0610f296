// What a window keeps for its dialogs. Views open them with Window::open_dialog and Window::prompt.
#pragma once

#include "gui/element/element.h"

namespace gui {

constexpr double dialog_padding = 20;  // between its edges and its view
double dialog_room(Window& window);    // how high a view can be without scrolling

// The primary button that was drawn last. Enter presses it when it stands in the dialog that has the focus.
struct DefaultButton {
    Focus focus;
};

// Enter presses a button that has the focus. Boxes and switches, which Space turns, leave it to the default button.
bool focus_takes_enter(Window& window);

}  // namespace gui
