// Scroll areas that show where more lies beyond their edges.
#pragma once

#include "gui/element/element.h"

namespace gui {

constexpr double faded_edge = 28;

// Around an area whose edges fade into the surface as far as there is more above and below, in pixels.
El with_faded_edges(El area, Hsla surface, double above, double below, double most = faded_edge);

}  // namespace gui
