// Puts all artboards in rows and columns.
#pragma once

#include <cstddef>

struct Editor;

void open_arrange_sheet(Editor& editor);

// In their order, with so many points between them. What lies on an artboard moves with it.
void line_up_artboards(Editor& editor, std::size_t columns, double between);
