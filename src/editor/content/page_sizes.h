// The sizes that new drawings are offered in.
#pragma once

#include <span>
#include <string>

#include "base/texts.h"
#include "base/units.h"

struct Editor;

struct PageSize {
    Tr name;
    double width, height;  // in points
    LengthUnit unit;
};
std::span<const PageSize> page_sizes();       // the first four are for screens
std::string size_text(const PageSize& size);  // "1080 × 1350 px"

void open_page(Editor& editor, const PageSize& size);
