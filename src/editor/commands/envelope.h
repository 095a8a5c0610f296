// Objects bent into the outline of a shape, and set free again.
#pragma once

#include "base/result.h"

struct Edit;

// The topmost selected object gives the outline, and is kept in the bend.
Result<void> bend_into_top_shape(Edit& e);
void release_bent_shape(Edit& e);
