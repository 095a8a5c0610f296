// What the drawing and the selection amount to, and what was measured last.
#pragma once

#include "editor/inspector/inspector.h"

gui::El info_section(Editor& editor, const Inspected& inspected);
