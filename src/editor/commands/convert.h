// Objects become others in their places: live shapes, pictures, steps between them.
#pragma once

#include "base/result.h"

struct Edit;

void turn_into_path(Edit& e);  // live shapes
void turn_into_rectangle(Edit& e);
void turn_into_ellipse(Edit& e);
// What their effects show becomes part of the drawing.
void turn_effects_into_objects(Edit& e);
void turn_into_picture(Edit& e, int pixels_per_inch);
Result<void> make_blend(Edit& e);
void release_blend(Edit& e);
