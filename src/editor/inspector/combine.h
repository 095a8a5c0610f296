// Buttons that make one shape of several.
#pragma once

#include "editor/inspector/inspector.h"

gui::El combine_section(Editor& editor, const Inspected& inspected);
