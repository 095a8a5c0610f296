// Lines that are still being drawn, as they will look.
#pragma once

#include <optional>

#include "document/node.h"

struct CanvasOverlay;
struct Editor;

void add_ink(CanvasOverlay& overlay, const Document& drawing, const Node& node);
// What is drawn of a path, on the page: with the strokes of the object that it belongs to, or of a new line. A thin
// line shows where these draw nothing.
void add_ink(CanvasOverlay& overlay, const Editor& editor, const Path& drawn, std::optional<Id> object);
