// Scroll areas that come back as people left them.
#pragma once

#include "gui/element/element.h"

namespace gui {

// As `El::scroll_y()`, but the view keeps the offset, also while the area is not drawn.
El scrolls_on(El area, State<double> offset);

}  // namespace gui
