// The tree of elements becomes a scene, with the looks that pointer and keyboard give it.
#pragma once

#include "gui/paint/scene.h"
#include "gui/window/input.h"

namespace gui {

void paint(Frame& frame, const Input& input, double scale, Scene& scene);

}  // namespace gui
