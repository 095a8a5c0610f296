// The bar above the canvas: what is selected or which tool is at work, and its options.
#pragma once

#include <vector>

#include "ui/overflow_row.h"

struct Editor;

std::vector<OverflowChild> context_bar(Editor& editor);
