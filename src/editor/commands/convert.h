// Objects become others in their places: live shapes, pictures, steps between them.
#pragma once

#include <functional>

#include "base/result.h"
#include "effects/rasterize.h"

struct Edit;
struct Editor;

void turn_into_path(Edit& e);  // live shapes
// Those of the objects that are nothing but an outline and its look. For commands that would lose what groups, texts
// and pictures hold: these stay as they are, and people are told so.
Result<std::vector<Id>> lines_and_shapes(const Document& drawing, std::vector<Id> ids);
// Lines and shapes become shapes made from their boxes, and keep their looks.
Result<void> turn_into_shape(Edit& e, const std::function<LiveShape(const Rect& box, const Transform& world)>& shape);
// What their effects show becomes part of the drawing.
void turn_effects_into_objects(Editor& editor);
void turn_into_picture(Editor& editor, std::uint32_t pixels_per_inch, Backdrop backdrop = Backdrop::clear);
Result<void> make_blend(Edit& e);
void release_blend(Edit& e);
void turn_into_symbol(Edit& e);
void unlink_from_symbol(Edit& e);
