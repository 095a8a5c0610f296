// Masks of light and dark: where the mask is dark, its object is see-through.
#pragma once

#include "base/result.h"
#include "document/node.h"

struct Edit;

Result<void> make_mask(Edit& e);  // of the topmost selected object, for the others
void release_mask(Edit& e);
void set_mask_flag(Edit& e, bool OpacityMask::*flag, bool on);
