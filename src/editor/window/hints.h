// What can be done next on the canvas, in one line.
#pragma once

#include "base/texts.h"

struct Editor;

Tr hint(const Editor& editor);
std::string_view first_sentence(std::string_view hint);
