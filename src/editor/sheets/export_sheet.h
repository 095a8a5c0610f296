// The sheet behind File > Export: formats, sizes, names, and what often goes wrong.
#pragma once

struct Editor;

void open_export_sheet(Editor& editor);
