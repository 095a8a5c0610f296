// Boxes with round corners, and the shadows around them.
#pragma once

#include "geometry/path.h"
#include "gui/paint/scene.h"
#include "raster/canvas.h"

namespace gui {

Path round_rect(const Box& box, const Scene::Corners& corners);
// To fill with the even-odd rule. `border`: top, right, bottom, left.
Path border_ring(const Box& box, const Scene::Corners& corners, const std::array<float, 4>& border);

Scene::Corners corners_of(const Scene::Clip& clip);
bool reaches_corners(const Box& box, const Scene::Clip& clip);  // so that they must be cut

// A shadow's pixels, without those under the box. The mask counts from the box's corner.
raster::Mask glow_mask(const Scene::Glow& glow, double scale);

}  // namespace gui
