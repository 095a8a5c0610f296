// The effects of the selected objects: add, tune, reorder, hide, remove.
#pragma once

#include "editor/inspector/inspector.h"

gui::El effects_section(Editor& editor, const Inspected& inspected);
