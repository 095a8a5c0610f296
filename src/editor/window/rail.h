// The tools at the left, and the colors of new shapes below them.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El tool_rail(Editor& editor);
