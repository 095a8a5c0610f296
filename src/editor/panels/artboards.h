// The artboards of the drawing: to choose, name, add, order and resize them.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El artboards_panel(Editor& editor);
