// Two questions for whoever starts the program for the first time.
#pragma once

#include "gui/element/element.h"

struct Welcome {
    bool advanced = false;  // the answer so far
    gui::Fn<void(bool advanced)> choose;
    gui::Fn<void(bool start, gui::Window&)> finish;  // else the person skips it

    gui::El render(gui::Window& window) const;
};
