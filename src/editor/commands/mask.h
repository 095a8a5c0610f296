// Masks of light and dark: where the mask is dark, its object is see-through.
#pragma once

#include "document/node.h"

struct Editor;

void make_mask(Editor& editor);  // of the topmost selected object, for the others
void release_mask(Editor& editor);
void set_mask_flag(Editor& editor, bool OpacityMask::*flag, bool on);
