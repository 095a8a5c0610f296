// The named style of a text: the menu that gives it one, makes new ones from it, and changes one to match it.
#pragma once

#include "editor/commands/text.h"
#include "gui/element/element.h"

gui::El text_style_row(Editor& editor, const Node& text, const ShownText& shown);
