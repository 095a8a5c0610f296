// A list for views that scroll it themselves: the usual one keeps its offset to itself.
#pragma once

#include "gui/element/element.h"

namespace gui {

El list(std::size_t count, double row_height, Fn<El(std::size_t)> f, State<double> offset);

}  // namespace gui
