#include "gui/kit/faded_edges.h"

#include <algorithm>

namespace gui {

El with_faded_edges(El area, Hsla surface, double above, double below, double most) {
    El all = col().add(area);
    if (above > 0)
        all.add(row()
                    .at({.top = 0, .right = 0, .left = 0})
                    .h(std::min(above, most))
                    .bg(blend(180, surface, surface.alpha(0))));
    if (below > 0)
        all.add(row()
                    .at({.right = 0, .bottom = 0, .left = 0})
                    .h(std::min(below, most))
                    .bg(blend(0, surface, surface.alpha(0))));
    return all;
}

}  // namespace gui
