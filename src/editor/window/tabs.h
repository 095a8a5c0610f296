// The open documents, above everything else while there are several.
#pragma once

#include "gui/element/element.h"

struct Editor;

gui::El document_tabs(Editor& editor);
