// Minimize, maximize and close, at the end of a title bar. The desktop acts on them.
#pragma once

#include "gui/element/element.h"

struct CaptionButtons {
    gui::El render(gui::Window& window) const;
};
