// Buttons that make one shape of several.
#pragma once

#include "editor/inspector/inspector.h"
#include "gui/kit/controls.h"

gui::El combine_section(Editor& editor, const Inspected& inspected);

// Makes final what effects show.
gui::Button effects_to_objects_button(gui::ElementId id);
