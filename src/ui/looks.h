// Rings, shadows and presses that the program's widgets share.
#pragma once

#include "gui/element/element.h"

gui::Look keyboard_ring();  // around what the keyboard has reached

gui::Hsla color_edge();  // around a sample of a color, which may be that of the background

gui::Shadows raised_shadows();    // under buttons and chosen segments
gui::Shadows covering_shadows();  // under what lies over everything: notices, tours

using Press = gui::Fn<void(gui::Click&, gui::Window&)>;

// A click, Enter and Space do the same. The keyboard focus stays where the person was working.
gui::El on_press(gui::El element, Press press);
