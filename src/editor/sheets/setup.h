// The settings of a drawing: units, grid, bleed and safe area.
#pragma once

struct Editor;

void open_setup_sheet(Editor& editor);
