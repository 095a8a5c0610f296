// What a window keeps for its dialogs. Views open them with Window::open_dialog and Window::prompt.
#pragma once

#include "gui/element/element.h"

namespace gui {

// The primary button that was drawn last. Enter presses it when it stands in the dialog that has the focus.
struct DefaultButton {
    Focus focus;
};

}  // namespace gui
