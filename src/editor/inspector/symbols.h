// The symbols of the drawing: place, redefine and delete them, make new ones.
#pragma once

#include "editor/inspector/inspector.h"

gui::El symbols_section(Editor& editor, const Inspected& inspected);
