// What the window shows while no document does.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El home(Editor& editor);
