// All objects of the drawing as a tree: to select, name, hide, lock and order them.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El layers_panel(Editor& editor);
