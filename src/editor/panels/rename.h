// Names that are typed where they stand in a list, one at a time.
#pragma once

#include <string>

#include "editor/edit.h"
#include "gui/element/element.h"

// Turns the name in this row into a field. What is typed there counts on Enter and once the person turns to something
// else: `finish` then stores it, without white space around it. Escape keeps the old name.
void start_rename(Editor& editor, gui::ElementId row, std::string_view name,
                  gui::Fn<void(Edit&, const std::string&)> finish);

// The name in this row, or its field.
gui::El name_in(Editor& editor, const gui::ElementId& row, std::string_view name);
