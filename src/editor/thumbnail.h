// Small pictures of drawings. Each is a task for the background.
#pragma once

#include <string>

#include "gui/element/element.h"
#include "render/region.h"

// The first artboard on white as a PNG, at most 256 pixels long. Empty where there is none.
std::string render_thumbnail(const Document& drawing);

// A part of the drawing for a view to show, at most so many pixels long. Null where that is nothing.
gui::Image picture_of(const Document& drawing, const Rect& part, double longest_side,
                      const RenderOptions& options = {.background = Color{1, 1, 1, 1}});
// The same of an object alone, on nothing. Its symbols, patterns and pictures are those of the drawing.
gui::Image sample_of(Document drawing, Node object, const Rect& part, double longest_side);
