// Lines objects up and spreads them out.
#pragma once

#include "document/commands/transform.h"

struct Editor;

void align(Editor& editor, AlignEdge edge);  // with what `Editor::align_to` says; one object with its artboard
void center_on_artboard(Editor& editor);
void distribute(Editor& editor, AlignEdge edge);
void distribute_evenly(Editor& editor, Axis axis);  // with the gap that `Editor::distribute_spacing` says
