// Ready-made and saved looks, to give to the selected objects.
#pragma once

#include "editor/inspector/inspector.h"

gui::El styles_section(Editor& editor, const Inspected& inspected);
