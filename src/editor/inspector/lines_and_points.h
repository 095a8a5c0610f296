// The commands for outlines, holes and clipping, each with what it does.
#pragma once

#include "editor/inspector/inspector.h"

gui::El lines_and_points_section(Editor& editor, const Inspected& inspected);
