// The colors kept in the file: to paint with, and to change together with all that uses them.
#pragma once

#include "editor/inspector/inspector.h"

gui::El file_colors_section(Editor& editor, const Inspected& inspected);
