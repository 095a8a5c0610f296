// Many fonts put a letter together from strokes that overlap. Seen filled it looks whole, but not as a line.
#pragma once

#include "geometry/path.h"

// Leaves the outline alone where nothing crosses.
void unite_overlaps(Path& outline);
