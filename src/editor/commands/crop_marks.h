// Where to cut: short lines outside the corners of the selection, or of the artboard.
#pragma once

#include "base/result.h"

struct Edit;

Result<void> add_crop_marks(Edit& e);
