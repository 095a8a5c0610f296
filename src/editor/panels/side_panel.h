// The column at the right: one of a few panels, chosen by its tab.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El side_panel(Editor& editor);
