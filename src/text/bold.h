// Bold letters for fonts that have none.
#pragma once

#include "geometry/path.h"

// Makes every stem of a glyph's outline wider by as much.
void thicken(Path& outline, double by);
