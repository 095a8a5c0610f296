// What surrounds the canvas while a document is shown: tools, options, status, inspector.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El workspace(Editor& editor, gui::Window& window);
