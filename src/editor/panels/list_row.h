// How the rows of the panels look and feel.
#pragma once

#include "ui/looks.h"

// Lit while it is the chosen one. A double click or F2 renames it.
gui::El list_row(gui::El row, bool is_chosen, Press press, gui::Fn<void()> rename = {});
