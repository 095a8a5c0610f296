// Characters, paragraphs and the frame of texts.
#pragma once

#include "editor/inspector/inspector.h"

gui::El text_section(Editor& editor, const Inspected& inspected);
