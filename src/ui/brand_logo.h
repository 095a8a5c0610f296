// The program's logo, as a square of that many pixels.
#pragma once

#include "gui/element/element.h"

struct BrandLogo {
    double size;

    gui::El render(gui::Window& window) const;
};
