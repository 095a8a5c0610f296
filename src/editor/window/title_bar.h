// The top of the editor's window: the drawing's name, and what is always at hand.
#pragma once

#include "ui/title_bar.h"

struct Editor;

TitleBar title_bar(Editor& editor);
