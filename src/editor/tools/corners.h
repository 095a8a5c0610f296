// The round handles inside a selected rectangle that change the radius of its corners.
#pragma once

#include <vector>

#include "editor/tool.h"

// Top left, top right, bottom right, bottom left. Empty unless one rectangle is selected that has room for them.
std::vector<Point> corner_radius_points(const Editor& editor);
// None when no handle lies there. With Alt held at the press, only that corner changes.
Drag corner_radius_drag(Editor& editor, const Pointer& press);
