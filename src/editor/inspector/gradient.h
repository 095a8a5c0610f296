// The colors of a gradient fill, where they stand, and which way they run.
#pragma once

#include "editor/inspector/inspector.h"

gui::El gradient_controls(Editor& editor, const Gradient& gradient, bool advanced);  // part of the fill section
