// The bar above the canvas: what is selected or which tool is at work, and its options.
#pragma once

#include <vector>

#include "gui/element/element.h"

struct Editor;

std::vector<gui::El> context_bar(Editor& editor);
