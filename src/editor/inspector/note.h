// What people write down about an object.
#pragma once

#include "editor/inspector/inspector.h"

gui::El note_section(Editor& editor, const Inspected& inspected);
