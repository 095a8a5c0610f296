// Chooses the layers whose objects move into the active one.
#pragma once

struct Editor;

void open_merge_layers_sheet(Editor& editor);
